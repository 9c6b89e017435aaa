/*
 * Joins a message and the reason for an `errno` value into one text, "message: reason", for
 * display and for `what`. A code without its own text is shown as a number.
 */
#include "util/files/fileerror.h"

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

// Says it in Russian, since the operating system's own error texts may be in English.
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

// `m_what` is made from `m_text`, so the class must declare `m_text` first. 0 adds no reason.
FileError::FileError(const QString& text, int systemError)
    : m_text(systemError ? text + u": "_s + Reason(systemError) : text), m_what(m_text.toUtf8()) {}
