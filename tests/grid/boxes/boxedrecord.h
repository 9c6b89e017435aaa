/*
 * Puts field boxes for the current record of an opened grid into a window, and answers as the form
 * those boxes belong to. Open has to come first, because Box, Editor and Button dereference the
 * box found under the field name. Tests steer the answers through key and mayWrite, and read what
 * the boxes reported from storedPictures and foreignKeys.
 */
#pragma once

#include "db/fakeview.h"
#include "db/messagelog.h"
#include "grid/boxes/boxform.h"
#include "grid/boxes/mybox.h"
#include "grid/patients.h"
#include "grid/table/mygrid.h"
#include "ui/user.h"
#include "util/values/value.h"

#include <QCoreApplication>
#include <QMap>
#include <QVBoxLayout>

/// A window with boxes for the first record of a table, and as much of a form as they need.
struct BoxedRecord : Patients, BoxForm {
    BoxedRecord() : Patients({}) { new QVBoxLayout(&window); }

    void Open(const QString& table, const QStringList& fields) {
        grid.SetDbTable(table);
        grid.OpenGrid();
        settings = TableSettings(table);
        view.table = table;
        for (const QString& field : fields) {
            // A second Open puts new boxes below the old ones in the same window, and the map then
            // leads to the new box of a repeated field.
            auto* box = boxes[field] = new MyBox;
            box->Init(
                {.grid = &grid.MainGrid(), .settings = &settings, .field = field, .form = this});
            // The value comes from the grid's current record, whatever key says.
            box->Load(grid.MainRecordset()->Fields(field).Value());
            window.layout()->addWidget(box);
        }
        window.show();
        window.activateWindow();
        QCoreApplication::processEvents();
    }
    MyBox& Box(const char* field) const { return *boxes[QString::fromUtf8(field)]; }
    QWidget& Editor(const char* field) const { return *Box(field).MainControl(); }
    QWidget& Button(const char* field, const char* name = "cmdChoose") const {
        return *Box(field).findChild<QWidget*>(QString::fromUtf8(name));
    }

    const RecordView& View() const override {
        // Rebuilt at each call, so a reference kept from an earlier call shows the boxes' present
        // values too.
        view.boxes.clear();
        for (const MyBox* box : boxes)
            view.boxes.push_back(
                {.dataField = box->DataField(), .value = box->Value(), .type = box->FieldType()});
        return view;
    }
    bool AddNewMode() const override { return !Values::HasValue(key); }
    QVariant Key() const override { return key; }
    bool MayWrite() const override { return mayWrite; }
    // A new record stays unsaved here, so a box that needs a saved one cannot go on.
    bool Apply() override { return false; }
    void PictureStored() override { ++storedPictures; }
    QString DbTable() const override { return view.table; }
    QList<FieldBox> Boxes() const override {
        QList<FieldBox> all;
        for (const MyBox* box : boxes)
            all += {box->DataField(), box->Caption(),    box->FieldType(),
                    box->Value(),     box->IsEditable(), box->ForeignKey()};
        return all;
    }
    void Fill(const QString& field, const QString& text) override { boxes[field]->SetValue(text); }
    void SetForeignKey(const QString& field, const QString& value) override {
        foreignKeys[field] = value;
    }

    MessageLog told;
    MyGrid grid;
    TableSettings settings;
    mutable FakeView view;
    QVariant key = 1;
    bool mayWrite = true;
    int storedPictures = 0;
    QMap<QString, QString> foreignKeys;
    QMap<QString, MyBox*> boxes;
    // Declared last and so destroyed first: its boxes go while the grid and the settings they
    // point to still exist.
    QWidget window;
};
