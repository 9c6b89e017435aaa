#pragma once

#include <QStringList>

#include <functional>

/// Throws unless the user is an administrator and nobody else has the database open. A dialog may
/// call it before it asks its questions; `ChangeStructure` calls it in any case.
void RequireRightToChangeStructure();
/// Throws in a full or partial replica, whose tables and fields are added and deleted in the
/// master. The properties of a field that are only settings may be changed there.
void RequireOwnStructure();

/// Runs a change of tables, views and their settings in one transaction. Rows that are being edited
/// are saved and all grids closed before it, and the grids are opened again after it, whatever
/// happens. Throws when the change fails or breaks a view; the database is then as it was.
void ChangeStructure(const std::function<void()>& change);

/// The views that could be opened before a change.
class WorkingViews {
public:
    WorkingViews();

    /// Throws a `DesignError` that names those that can't be opened any more. Reads no row.
    void RequireAll() const;

private:
    QStringList m_views;
};
