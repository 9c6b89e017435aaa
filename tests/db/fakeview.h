/*
 * Gives tests a RecordView whose answers are plain public members, which a test sets before it
 * calls the code under test. Field lookups search only boxes and never rows, so a field can have a
 * row value without a box.
 */
#pragma once

#include "data/recordset.h"
#include "db/recordview.h"

#include <map>
#include <vector>

/// A grid over rows or, with boxes, a record form: they may hold other values than the row.
struct FakeView : RecordView {
    QString DbTable() const override { return table; }
    QString BaseDbTable() const override { return baseTable.isEmpty() ? table : baseTable; }
    Recordset* Rows() const override { return &rows; }
    bool IsAddingRow() const override { return isAdding; }
    bool HasFields() const override { return hasFields; }
    std::optional<ViewField> FindField(const QString& dataField) const override {
        return Find(&ViewField::dataField, dataField);
    }
    std::optional<ViewField> FindFieldByCaption(const QString& caption) const override {
        return Find(&ViewField::caption, caption);
    }
    void ShowField(const QString& dataField) override { shown += dataField; }

    QString table;
    QString baseTable;
    // Mutable because the const Rows() hands out a pointer through which callers can move the
    // current row.
    mutable Recordset rows;
    std::vector<ViewField> boxes;
    bool isAdding = false;
    bool hasFields = true;
    QStringList shown;

private:
    // The member pointer chooses whether data field or caption is compared; the match is exact and
    // the first box wins.
    std::optional<ViewField> Find(QString ViewField::*name, const QString& wanted) const {
        for (const ViewField& box : boxes)
            if (box.*name == wanted)
                return box;
        return {};
    }
};
