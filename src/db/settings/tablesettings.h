#pragma once

#include "db/cdb.h"
#include "db/settings/formulatext.h"

#include <QString>

/// The settings of one table and its fields, read in one query when it opens, and the signed-in
/// user's settings for it. A view falls back to its table's settings, and the other way round. What
/// nobody has set is the catalogue's default (db/settings/knownsettings.h), unless a call names
/// another.
class TableSettings {
public:
    TableSettings() = default;
    explicit TableSettings(const QString& table);

    const QString& Table() const { return m_table; }
    QString Value(const QString& key, const QString& defaultValue = {}) const;
    QString FieldValue(const QString& field, const QString& key) const {
        return Value(field + u'.' + key);
    }
    /// The same for a setting whose formulas are run.
    FormulaText Formula(const QString& key) const;
    FormulaText FieldFormula(const QString& field, const QString& key) const {
        return Formula(field + u'.' + key);
    }
    int Number(const QString& key) const;
    bool IsOn(const QString& key) const;
    bool IsFieldOn(const QString& field, const QString& key) const {
        return IsOn(field + u'.' + key);
    }
    /// Returns a setting common to all tables: "EditInForm" or "CellTipsDelay".
    QString CommonValue(const QString& key) const;
    /// Returns whether records are edited in a form. Without an answer of its own, the table
    /// follows the setting for all tables.
    bool EditsInForm() const;
    /// Returns the loaded settings, to pass to members of `CDb` that read them.
    const SettingsList& All() const { return m_settings; }

    /// Returns the user's setting for the table or one of its sub-tables: "GridColWidth",
    /// "tblExams.GridRowHeight".
    QString UserValue(const QString& key, const QString& defaultValue = {}) const;
    /// Returns the user's own value without any fall-back, or an empty text.
    QString OwnValue(const QString& key) const;
    bool SaveOwnValue(const QString& key, const QString& value) const;
    /// Stores the value unless `UserValue` already returns it. A value equal to the fall-back
    /// deletes the user's row. Returns false when the write fails.
    bool SaveUserValue(const QString& key, const QString& value,
                       const QString& defaultValue = {}) const;

private:
    QString m_table;
    SettingsList m_settings;
};

/// Returns a switch that the signed-in user has set for all tables, such as "AutoRefresh".
bool IsOnForUser(const QString& key);
