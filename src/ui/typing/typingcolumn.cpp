#include "ui/grid/gridcontrol.h"
#include "ui/typing/typingaids.h"

TypingBox::TypingBox(GridColumn& column)
    : owner(column),
      read([&grid = column.Grid()] {
          return TypedText{grid.EditText(), grid.SelStart()};
      }),
      write([&grid = column.Grid()](const TypedText& typed) {
          grid.SetEditText(typed.text);
          grid.SetSelection(typed.caret, 0);
      }) {}
