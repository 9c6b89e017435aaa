#pragma once

#include "db/settings/trigger.h"

#include <QString>
#include <QStringList>

// In the practices that began with the demonstration, a conclusion may name the visit that it was
// written for, and then has the visit's patient. Triggers see to that. An empty patient is no other
// patient.

/// When a visit gets another patient, its conclusions go along.
extern const Trigger conclusionsFollowTheirVisit;
/// A conclusion that gets another patient leaves its visit, and one that gets a visit of another
/// patient is left without.
extern const Triggers conclusionLeavesForeignVisit;

/// Returns whether the database has the tables of visits and conclusions with these fields.
bool HasConclusionsOfVisits();
/// Adds the triggers behind those of the administrator, and notes that older conclusions may
/// contradict their visits. It corrects no record.
void AddVisitPatientTriggers();
/// Replaces the statements of version 42 in a text of triggers, unless the administrator has
/// changed them. Returns any other text unchanged.
QString UpgradeVisitPatientTriggers(const QString& text);
/// Returns a line about each conclusion that has another patient than its visit.
QStringList ContradictingConclusions();
/// Asks to check and correct them. Does nothing when there are none.
void TellContradictingConclusions(const QStringList& lines, const QString& title);
/// Tells an administrator once of those that were noted. Does nothing for other users.
void TellOldContradictions();
