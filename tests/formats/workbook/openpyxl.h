#pragma once

#include <QProcess>
#include <QStringList>

#include <gtest/gtest.h>

/// Another library makes the tests' templates and reads their results, so that our reader never
/// judges our writer.
namespace Openpyxl {

/// Runs the code with the file's name in `path`, and returns the lines that it prints.
inline QStringList Run(const QString& path, const std::string& code) {
    const std::string script =
        "import sys, zipfile, openpyxl\n"
        "from openpyxl.styles import *\n"
        "path = sys.argv[1]\n" +
        code;
    QProcess python;
    python.start(
        QStringLiteral("/usr/bin/python3"),
        {QStringLiteral("-Xutf8"), QStringLiteral("-c"), QString::fromStdString(script), path});
    python.waitForFinished(-1);
    EXPECT_EQ(python.exitCode(), 0) << python.readAllStandardError().toStdString();
    return QString::fromUtf8(python.readAllStandardOutput()).split(u'\n');
}

/// The code fills the workbook `wb` and its first sheet `ws`.
inline void Make(const QString& path, const std::string& code) {
    Run(path, "wb = openpyxl.Workbook()\nws = wb.active\n" + code + "\nwb.save(path)");
}

struct Fact {
    std::string expression;
    std::string value;  ///< As Python's `repr` gives it.
};

/// Expressions can use `wb`, its active sheet `ws`, `row(n)` for the values of a row, `part(name)`
/// for the text of a part, and `everything` for that of all parts.
inline void Expect(const QString& path, const std::vector<Fact>& facts) {
    std::string code = R"(
wb = openpyxl.load_workbook(path)
ws = wb.active
part = lambda name: zipfile.ZipFile(path).read(name).decode(errors='replace')
everything = ''.join(map(part, zipfile.ZipFile(path).namelist()))
def row(n):
    values = [cell.value for cell in ws[n]]
    while values and values[-1] is None: values.pop()
    return values
)";
    for (const Fact& fact : facts)
        code += "print(repr((" + fact.expression + ")))\n";
    const QStringList found = Run(path, code);
    for (size_t i = 0; i < facts.size(); ++i)
        EXPECT_EQ(found.value(qsizetype(i)).toStdString(), facts[i].value) << facts[i].expression;
}

}  // namespace Openpyxl
