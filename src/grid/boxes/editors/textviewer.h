#pragma once

#include "grid/boxes/editors/boxeditor.h"

class GrowingText;

/// A value to be read in the right panel of a grid: formatted, without a frame, and as high as it
/// is long.
class TextViewer : public BoxEditor {
public:
    explicit TextViewer(const BoxField& field);

    QWidget& Control() const override;
    void Show(const QVariant& value) override;
    QVariant Value() const override;
    void SetEditable(bool) override {}
    void SetBoxLayout(const BoxLayout&) override {}

private:
    GrowingText* const m_text;
    QString m_value;
};
