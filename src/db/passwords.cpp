/*
 * Turns a password into a text of four parts divided by "$" (mark, rounds, salt and key, the last
 * two in Base64) and compares typed passwords with it. Recognising and checking both go through
 * FromText, which gives no positive number of rounds for a text that is no hash; PasswordMatches
 * then compares the texts directly.
 */
#include "db/passwords.h"

#include <QPasswordDigestor>
#include <QRandomGenerator>
#include <QStringList>

#include <array>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView mark = u"pbkdf2-sha256";
constexpr int keySize = 32;
/// A fifth of a second. Passwords keep the number that they were stored with.
constexpr int iterations = 100'000;

QByteArray DeriveKey(const QString& password, const QByteArray& salt, int rounds) {
    return QPasswordDigestor::deriveKeyPbkdf2(QCryptographicHash::Sha256, password.toUtf8(), salt,
                                              rounds, keySize);
}

struct StoredPassword {
    int rounds = 0;
    QByteArray salt;
    QByteArray key;

    /// Without rounds when the text is none.
    static StoredPassword FromText(const QString& text) {
        const QStringList parts = text.split(u'$');
        if (parts.size() != 4 || parts[0] != mark)
            return {};
        // toInt gives 0 when the second part is no number, so such a text counts as a plain
        // password.
        const StoredPassword stored{parts[1].toInt(), QByteArray::fromBase64(parts[2].toLatin1()),
                                    QByteArray::fromBase64(parts[3].toLatin1())};
        return stored.key.size() == keySize ? stored : StoredPassword();
    }
    QString ToText() const {
        return QStringList{mark.toString(), QString::number(rounds),
                           QString::fromLatin1(salt.toBase64()),
                           QString::fromLatin1(key.toBase64())}
            .join(u'$');
    }
};

QByteArray NewSalt() {
    std::array<quint32, 4> words;
    QRandomGenerator::system()->fillRange(words.data(), words.size());
    // The length of 16 bytes is passed along because a zero byte among the random ones would
    // otherwise end the salt.
    return {reinterpret_cast<const char*>(words.data()), sizeof words};
}

}  // namespace

QString ToStoredPassword(const QString& password) {
    // Hashing a hash again would give a key that the user's password no longer leads to.
    if (password.isEmpty() || IsStoredPassword(password))
        return password;
    StoredPassword stored{.rounds = iterations, .salt = NewSalt()};
    stored.key = DeriveKey(password, stored.salt, stored.rounds);
    return stored.ToText();
}

bool IsStoredPassword(const QString& text) {
    return StoredPassword::FromText(text).rounds > 0;
}

bool PasswordMatches(const QString& typed, const QString& stored) {
    const StoredPassword hash = StoredPassword::FromText(stored);
    return hash.rounds > 0 ? DeriveKey(typed, hash.salt, hash.rounds) == hash.key : typed == stored;
}
