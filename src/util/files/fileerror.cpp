#include "util/files/fileerror.h"

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

// The system's own texts are English whatever the user speaks.
QString Reason(int systemError) {
    switch (systemError) {
        case ENOENT:
            return u"нет такого файла или папки"_s;
        case EACCES:
        case EPERM:
            return u"нет прав доступа"_s;
        case EROFS:
            return u"диск доступен только для чтения"_s;
        case ENOSPC:
        case EDQUOT:
            return u"на диске нет места"_s;
        case EEXIST:
            return u"имя уже занято"_s;
        case EFBIG:
            return u"файл слишком велик"_s;
        case ENAMETOOLONG:
            return u"слишком длинное имя"_s;
        case EIO:
            return u"сбой диска или сети"_s;
        default:
            return u"код ошибки %1"_s.arg(systemError);
    }
}

}  // namespace

FileError::FileError(const QString& text, int systemError)
    : m_text(systemError ? text + u": "_s + Reason(systemError) : text), m_what(m_text.toUtf8()) {}
