#pragma once

#include "db/records/saverecord.h"
#include "db/recordview.h"
#include "db/settings/tablesettings.h"
#include "grid/cells/visibilityrules.h"

#include <QMap>

class MyBox;

/// The record that a form shows: its key, what was loaded, and what the user has made of it. It
/// keeps nothing of the grid's rows, which may move or be read anew while the form is open.
class FormRecord final : public RecordView {
public:
    /// `shape` tells the fields and their types. The settings outlive the record.
    FormRecord(const TableSettings& settings, Recordset& shape);

    void AddBox(MyBox& box) { m_boxes += &box; }
    const QList<MyBox*>& AllBoxes() const { return m_boxes; }
    /// Leaves out the boxes that a rule hides. Those take no part in checks and saves.
    QList<MyBox*> ShownBoxes() const;
    /// Returns null when the field has no box.
    MyBox* BoxOf(const QString& field) const;

    /// Empty for a view that does not show its key.
    const QString& KeyField() const { return m_keyField; }
    /// Null for a new record, and when there is no key field.
    const QVariant& Key() const { return m_key; }

    /// Starts a new record with the defaults of its boxes. `given` are values that it must get,
    /// such as the link to its parent.
    void LoadNew(const FieldValues& given);
    /// Shows the current row.
    void Load(Recordset& rows);
    /// Shows the record as it is stored after a save under this key.
    void LoadSaved(const QVariant& key);

    /// Sets a field that no box shows. A later call replaces the value.
    void Assign(const QString& field, const QVariant& value);
    /// Returns the fields that the user has changed.
    FieldValues Changes() const;
    /// Returns what the user saw in these fields before he changed them.
    FieldValues SeenValues() const;
    /// Takes stored values that the user was told as seen, and keeps his own.
    void SetSeenValues(const FieldValues& values);
    /// Returns whether the user has entered or picked anything that is not saved. What the program
    /// has filled in does not count.
    bool HasInput() const;
    /// Returns what a new record got from the program.
    FieldValues Presets() const;

    /// Shows and hides the boxes by their present values. Returns whether any changed.
    bool ApplyConditionalVisibility();

    QString DbTable() const override { return m_settings.Table(); }
    QString BaseDbTable() const override;
    Recordset* Rows() const override { return nullptr; }
    bool IsAddingRow() const override { return m_isNew; }
    bool HoldsRecord() const override { return true; }
    bool HasFields() const override { return true; }
    std::optional<ViewField> FindField(const QString& dataField) const override;
    std::optional<ViewField> FindFieldByCaption(const QString& caption) const override;

private:
    struct LoadedField {
        int type = 0;
        QVariant value = {};
    };

    void Preset(const QString& field, const QVariant& value);
    QVariant ValueOf(const QString& field) const;
    bool IsReassigned(const QString& field) const;
    std::optional<QStringList> FieldsShownByRules() const;

    const TableSettings& m_settings;
    const QString m_keyField;
    const VisibilityRules m_rules;
    QList<MyBox*> m_boxes;
    QMap<QString, LoadedField> m_loaded;
    QMap<QString, QVariant> m_assigned;
    QVariant m_key;
    bool m_isNew = false;
};
