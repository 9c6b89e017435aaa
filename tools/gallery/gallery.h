#pragma once

#include <QString>

class Connection;
class QWidget;

/// What the gallery shows: a small practice in a database of its own.
void MakePractice(Connection& database, const QString& folder);
/// A picture as a practice stores them.
QString MakePicture(const QString& folder);

// The pages. Each can be tried by hand: what a control can do has a switch beside it.

QWidget* MakeFieldsPage(Connection& database, const QString& picture);
QWidget* MakeListsPage(Connection& database);
QWidget* MakePanesPage(Connection& database);
QWidget* MakeGridPage(Connection& database);
