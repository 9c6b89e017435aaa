#pragma once

#include <QString>

#include <vector>

/// What a user may do with a field or a record. Later values are stricter.
enum class Permission { Unset, ReadWrite, ReadOnly, Hidden };

/// Reads the stored codes "RW", "RO" and "NO". Any other text is `Unset`.
Permission PermissionFromText(QStringView code);
QString PermissionToText(Permission permission);

/// One row of a user's setting "FieldsPermissions". The table may be a view.
struct FieldPermissionRule {
    QString table;
    QString field;
    Permission permission = Permission::Unset;
};

/// One row of a user's setting "RecordsPermissions". It applies to the records that meet its
/// condition.
struct RecordPermissionRule {
    QString table;
    QString field;
    QString op;
    QString value;
    Permission permission = Permission::Unset;
};

/// All that an administrator has set for one user, in the stored order.
struct PermissionRules {
    std::vector<FieldPermissionRule> fields;
    std::vector<RecordPermissionRule> records;

    /// Reads the two settings. Their rows are divided by carriage returns and their cells by "|".
    static PermissionRules FromText(const QString& fieldRules, const QString& recordRules);
    QString FieldRulesToText() const;
    QString RecordRulesToText() const;
};
