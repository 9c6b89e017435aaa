#pragma once

#include <QString>

#include <vector>

// What an administrator forbids one user, as the settings "5.FieldsPermissions" and
// "5.RecordsPermissions" keep it. Tables may be views. `permission`: "NO" hidden, "RO" read only,
// "RW" or empty no restriction.

struct FieldPermissionRule {
    QString table;
    QString field;
    QString permission;
};

/// For the records that meet a condition.
struct RecordPermissionRule {
    QString table;
    QString field;
    QString op;
    QString value;
    QString permission;
};

/// In their stored order.
struct PermissionRules {
    std::vector<FieldPermissionRule> fields;
    std::vector<RecordPermissionRule> records;
};
