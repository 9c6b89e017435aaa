#include "data/duecopy.h"

#include "data/connection.h"
#include "data/file/filebackend.h"
#include "util/values/clock.h"

std::optional<QDate> DueCopy::Since(Database& file) {
    Statement day(file, "PRAGMA user_version");
    if (!day.Step() || day.Int64(0) == 0)
        return {};
    return QDate::fromJulianDay(day.Int64(0));
}

void DueCopy::Note(Database& file) {
    if (!Since(file))
        file.Run("PRAGMA user_version = " +
                 QByteArray::number(Values::Today().date().toJulianDay()));
}

void DueCopy::Clear(Database& file) {
    file.Run("PRAGMA user_version = 0");
}

ProgramNotes::ProgramNotes(Connection& connection, bool areNotes)
    : m_file(areNotes ? connection.GetBackend().AsFile() : nullptr),
      m_wereNotes(m_file && m_file->SetWritesNotes(true)) {}

ProgramNotes::~ProgramNotes() {
    if (m_file)
        m_file->SetWritesNotes(m_wereNotes);
}
