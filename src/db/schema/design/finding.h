#pragma once

#include "data/dberror.h"
#include "sql/text/fieldnames.h"
#include "util/messages.h"

#include <QString>

#include <vector>

/// Something that speaks against the design of a field or table, ready for a message box.
struct DesignFinding {
    /// The input of the dialog that should get the focus.
    enum class Input {
        None,
        Name,
        Caption,
        Type,
        Format,
        Unique,
        Formula,
        OtherTable,
        OtherTableField,
        ForeignKey,
        OtherTableKey,
        Sql
    };

    Input input = Input::None;
    QString text = {};
    /// Empty stands for the program's name.
    QString title = {};
    Messages::Icon icon = Messages::Icon::Critical;
    /// The text is a question, and "Да" overrules it. Otherwise it is a refusal.
    bool isQuestion = false;
    /// For a new table: the row of its field list that `input` belongs to, else -1.
    int row = -1;
};
using DesignFindings = std::vector<DesignFinding>;

/// A refused change of the structure. The database is as it was.
class DesignError : public DbError {
public:
    explicit DesignError(const DesignFinding& finding)
        : DbError(Kind::Other, finding.text), m_finding(finding) {}

    const DesignFinding& Finding() const { return m_finding; }

private:
    DesignFinding m_finding;
};

/// Shows the findings in turn, and returns the first that is a refusal or is answered with "Нет".
/// Returns nothing when the user may go on.
std::optional<DesignFinding> PresentFindings(const DesignFindings& findings);

/// Shows why a change failed: a `DesignError` in its own box, any other error as an error report
/// from `place`. Returns the input to go to.
DesignFinding ReportDesignError(const QString& place, const std::exception& error);

/// Throws the first refusal as a `DesignError`, and passes over questions.
void RequireNoRefusal(const DesignFindings& findings);

// The rules for names and captions of fields, as findings.

DesignFindings ReviewFieldName(const QString& name, const std::vector<FieldAndCaption>& others,
                               bool isCalculated);
DesignFindings ReviewFieldCaption(const QString& caption, const QString& field,
                                  const QString& table, const std::vector<FieldAndCaption>& others);
/// Refuses a name that a picture field can't have.
DesignFindings ReviewPictureName(const QString& name);
