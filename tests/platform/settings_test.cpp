/*
 * Checks how numbers and texts are converted, and how settings and INI files are read and written.
 * The text rules come first because the stores rest on them: numbers are kept as text, so reading
 * one back can meet an empty or malformed value. The settings test needs a configuration folder
 * without earlier settings, since it first checks that reading creates nothing. The INI test works
 * on one file in a temporary folder, and its later steps build on what the earlier ones wrote.
 */
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "support/test_data.h"

#include <gmock/gmock.h>

#include <QFile>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <climits>
#include <cmath>

using testing::ElementsAre;

TEST(Texts, Numbers)
{
    // At most 15 significant digits and never an exponent. 0.1 + 0.2 loses its binary tail that
    // way, and 999999999999999.9, which has 16 digits, rounds up to the next power of ten.
    const std::pair<double, const char*> general[] = {{400 / 300.0 * 2.54, "3.38666666666667"},
                                                      {0.1 + 0.2, "0.3"},
                                                      {100, "100"},
                                                      {-0.05, "-0.05"},
                                                      {1e-7, "0.0000001"},
                                                      {1e17, "100000000000000000"},
                                                      {999999999999999.9, "1000000000000000"},
                                                      {NAN, "0"}};
    for (const auto& [value, text] : general)
        EXPECT_EQ(NumberText(value), text);
    // Halves round away from zero as seen in decimal: 1.005 is stored slightly below that value
    // and still gives 1.01. Trailing zeros are dropped, and a negative number that rounds to
    // nothing loses its sign.
    const std::tuple<double, int, const char*> patterns[] = {
        {0.25, 1, "0.3"}, {1.005, 2, "1.01"}, {9.96, 1, "10"},      {0.04, 1, "0"},
        {-0.04, 1, "0"},  {0.0004, 3, "0"},   {0.0006, 3, "0.001"}, {12.5, 0, "13"},
        {72, 2, "72"},    {0.96, 1, "1"},     {0.06, 1, "0.1"}};
    for (const auto& [value, decimals, text] : patterns)
        EXPECT_EQ(NumberText(value, decimals), text) << value;
}

TEST(Texts, ReadingStrictAndLenient)
{
    // Reading stops at the first character that does not fit. Of eleven nines it keeps nine, since
    // a tenth would exceed INT_MAX.
    const std::pair<const char*, int> lenient[] = {{"12abc", 12},
                                                   {"", 0},
                                                   {"$1F", 31},
                                                   {" -7.9", -7},
                                                   {"0x10", 16},
                                                   {"abc", 0},
                                                   {"99999999999", 999999999},
                                                   {"-2147483648", INT_MIN}};
    for (const auto& [text, value] : lenient)
        EXPECT_EQ(LenientInt(text), value) << text;
    EXPECT_EQ(StrictInt("150"), 150);
    for (const char* text : {"", "-", "12abc", "1.5", "99999999999"})
        EXPECT_THROW(StrictInt(text), TConvertError) << text;
    EXPECT_EQ(StrictReal("2.5"), 2.5);
    // Qt's own conversion accepts "nan" as a number, so this needs a check of its own.
    EXPECT_THROW(StrictReal("nan"), TConvertError);
}

TEST(Texts, CodePage936)
{
    // The literal is split because "\xB01" would be read as one escape.
    EXPECT_EQ(ToAnsi("背景1"), QByteArray("\xB1\xB3\xBE\xB0"
                                          "1"));
    // The limit counts bytes and never halves a character: "a" and 背 take three, and 景 would need
    // a fifth.
    EXPECT_EQ(ToAnsi("a背景", 4), QByteArray("a\xB1\xB3"));
    EXPECT_EQ(FromAnsi("\xB1\xB3"), "背");
    EXPECT_EQ(DecodeText("\xB1\xB3"), "背");
    EXPECT_EQ(DecodeText("k=\xE9\xAA"), FromAnsi("k=\xE9\xAA")) << "begins like a longer UTF-8 character";
    // One mark for the whole character, although it is two units in a QString.
    EXPECT_EQ(ToAnsi("\xF0\x9F\x98\x80"), "?");
    EXPECT_EQ(DecodeText("\xEF\xBB\xBF\xE8\x83\x8C"), "背");
}

TEST(Settings, AreTextsThatBothProgramsShare)
{
    const QString folder =
        QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/kvimage";
    EXPECT_EQ(RegReadStr("Path", "AppEXE", ""), "");
    EXPECT_EQ(RegReadInt("Option", "MaxSelPoint", 7), 7);
    EXPECT_FALSE(QFile::exists(folder));
    RegWriteInt("Option", "MaxSelPoint", 150);
    RegWriteStr("Option", "Empty", "");
    RegWriteStr("Option", "Word", "abc");
    EXPECT_EQ(RegReadStr("Option", "MaxSelPoint", ""), "150");
    // An empty text counts as missing here and gives the default, while a word that is no number
    // throws.
    EXPECT_EQ(RegReadInt("Option", "Empty", 5), 5);
    EXPECT_THROW(RegReadInt("Option", "Word", 5), TConvertError);
    RegDelValue("Option", "MaxSelPoint");
    // Deleting a value that is already gone must do no harm.
    RegDelValue("Option", "MaxSelPoint");
    EXPECT_EQ(RegReadInt("Option", "MaxSelPoint", 7), 7);
    WriteSetting(TRoot::Machine, "\\Software\\Microsoft\\Windows\\CurrentVersion", "ProgramFilesDir",
                 "/apps");
    EXPECT_EQ(GetProgramFilesDir(), "/apps/");
    // Backslashes at the ends of a key make no difference: it is written with them and read
    // without.
    WriteSetting(TRoot::Classes, "\\.bmp\\shell\\open\\", "", "kvimage");
    EXPECT_EQ(ReadSetting(TRoot::Classes, ".bmp\\shell\\open", ""), "kvimage");
}

TEST(Ini, ReadsAndWritesInPlace)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("Sets.ini");
    ASSERT_TRUE(ReplaceFile(
        path,
        "; list\r\n[One]\r\nb= \" x \" \r\nA=12abc\r\npath=C:\\new\\t\r\nnone=\r\n\r\n[二]\r\nk=1\r\n"));
    // Wrong case and a backslash must still lead to Sets.ini.
    const QString blind = folder.path() + "\\sets.INI";
    EXPECT_EQ(IniReadStr("one", "B", "", blind), " x ");
    EXPECT_EQ(IniReadInt("One", "a", 5, blind), 12);
    EXPECT_EQ(IniReadStr("One", "path", "", blind), "C:\\new\\t");
    // Unlike in the settings above, an existing key with an empty value gives 0; only a missing
    // key gives the default.
    EXPECT_EQ(IniReadInt("One", "none", 5, blind), 0);
    EXPECT_EQ(IniReadInt("One", "missing", 5, blind), 5);
    EXPECT_THAT(TIni(path).Keys("One"), ElementsAre("b", "A", "path", "none"));
    EXPECT_THAT(TIni(path).Sections(), ElementsAre("One", "二"));

    // The line break must become a blank, or the value would open a section [Two].
    IniWriteStr("One", "new", "line\n[Two]", blind);
    IniWriteInt("one", "a", 3, blind);
    IniWriteStr("Three", "long", QString(300, 'x'), blind);
    // The changed key keeps its place and spelling, the new one goes before the blank line that
    // ends its section, and the rest stays as it was.
    EXPECT_EQ(Content(path),
              "; list\r\n[One]\r\nb= \" x \" \r\nA=3\r\npath=C:\\new\\t\r\nnone=\r\nnew=line [Two]\r\n\r\n"
              "[二]\r\nk=1\r\n[Three]\r\nlong=" +
                  QString(300, 'x') + "\r\n");
    // All 300 characters are in the file, but a read returns no more than 255.
    EXPECT_EQ(IniReadStr("Three", "long", "", path).size(), 255);

    ASSERT_TRUE(ReplaceFile(path, ToAnsi("[背景]\nk=黑色\n")));
    IniWriteStr("背景", "j", "白色", path);
    EXPECT_EQ(IniReadStr("背景", "k", "", path), "黑色");
    // Compares raw bytes, since the code page and the bare line feeds must both survive the write.
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), ToAnsi("[背景]\nk=黑色\nj=白色\n"));
}
