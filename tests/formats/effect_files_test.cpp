/*
 * Checks that filter files come back as written without their stored lengths being believed, and
 * that an exported function is found in the bytes of a library. The libraries are minimal ELF and
 * PE images that are put together in memory with Put, in a 32-bit and a 64-bit form. Each is then
 * searched whole, cut at each length and with each byte overwritten in turn.
 */
#include "formats/filter_file.h"
#include "formats/library_exports.h"
#include "platform/files.h"

#include <gmock/gmock.h>

#include <QTemporaryDir>

TEST(FilterFile, KeepsWholeCharactersAndDistrustsLengths)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.eff");
    // With two bytes for a Chinese character the caption takes 21 bytes. What comes back takes 19,
    // so the character that does not fit is dropped whole.
    ASSERT_TRUE(
        WriteFilterFile(path, {.AsksOffset = true, .Caption = "a一二三四五六七八九十", .Hint = "提示"}));
    const TCustomFilter filter = ReadFilterFile(path).value();
    EXPECT_EQ(filter.Caption, "a一二三四五六七八九");
    EXPECT_EQ(filter.Hint, "提示");
    EXPECT_TRUE(filter.AsksOffset);
    EXPECT_EQ(filter.Matrix.nDivValue, 1);

    // Each byte is 'z', which as a length means 122, yet only 20 characters are taken. 344 bytes
    // are just enough for a filter, and one less is refused.
    ASSERT_TRUE(ReplaceFile(path, QByteArray(344, 'z')));
    EXPECT_EQ(ReadFilterFile(path).value().Group, QString(20, 'z'));
    ASSERT_TRUE(ReplaceFile(path, QByteArray(343, 'z')));
    EXPECT_FALSE(ReadFilterFile(path));
}

// Writes the lowest bytes of the number, low byte first. The file must already reach to at +
// length.
static void Put(QByteArray& file, int at, int length, uint64_t number)
{
    for (int i = 0; i < length; ++i)
        file[at + i] = char(number >> 8 * i);
}

// Defines the function "Blur" and the variable "Size", and needs "puts".
static QByteArray ElfLibrary(bool wide)
{
    // The sizes of an address, of a symbol and of a section header, which differ between the two
    // classes of ELF.
    const int word = wide ? 8 : 4, symbol = wide ? 24 : 16, header = wide ? 64 : 40;
    // The names lie at 70, four symbols from 100 and three section headers from 200. The wide
    // symbols end at 196, just before the headers.
    QByteArray file(200 + 3 * header, 0);
    file.replace(0, 4, "\177ELF").replace(70, 15, QByteArray("\0Blur\0Size\0puts", 15));
    // The low byte goes first: 2 or 1 for the class, then 1 for little-endian.
    Put(file, 4, 2, wide ? 0x0102 : 0x0101);
    Put(file, 16, 2, 3);
    Put(file, wide ? 40 : 32, word, 200);
    // Two fields of 16 bits in one: the size of a section header below, their number, 3, above.
    Put(file, wide ? 58 : 46, 4, 3 << 16 | header);
    for (int at = 100;
         const auto [name, info, section] : {std::array{1, 0x12, 5}, {6, 0x11, 5}, {11, 0x12, 0}}) {
        // Moving on before writing leaves the first symbol zero, as ELF wants it. The names are
        // offsets into the string table: 1 for "Blur", 6 for "Size", 11 for "puts". Section 0
        // marks "puts" as undefined.
        Put(file, at += symbol, 4, name);
        Put(file, at + (wide ? 4 : 12), 4, section << 16 | info);
    }
    for (int at = 200;
         const auto [type, offset, size, link] : {std::array{11, 100, 4 * symbol, 2}, {3, 70, 16, 0}}) {
        // Section 0 stays empty too. Section 1 holds the symbols and links to section 2, the
        // strings.
        at += header;
        Put(file, at + 4, 4, type);
        Put(file, at + (wide ? 24 : 16), word, offset);
        Put(file, at + (wide ? 32 : 20), word, size);
        Put(file, at + (wide ? 40 : 24), 4, link);
    }
    return file;
}

// Exports "Blur" from one section, which lies at 400 in the file and at 0x1000 in memory.
static QByteArray PeLibrary(bool wide)
{
    const int optional = wide ? 240 : 224;
    QByteArray file(464, 0);
    file.replace(0, 2, "MZ").replace(64, 2, "PE").replace(450, 4, "Blur");
    // The address 0x1000 + n lies at 400 + n in the file. So the list of names at 0x1028 is found
    // at 440, and its only entry, 0x1032, leads to "Blur" at 450.
    for (const auto [at, number] : {std::array{60, 64},
                                    {70, 1},
                                    {84, optional},
                                    {88, wide ? 0x20B : 0x10B},
                                    {88 + optional - 132, 16},
                                    {88 + optional - 128, 0x1000},
                                    {100 + optional, 0x1000},
                                    {104 + optional, 64},
                                    {108 + optional, 400},
                                    {424, 1},
                                    {432, 0x1028},
                                    {440, 0x1032}})
        Put(file, at, 4, number);
    return file;
}

TEST(LibraryExports, AreReadAsData)
{
    for (const QByteArray& library :
         {ElfLibrary(false), ElfLibrary(true), PeLibrary(false), PeLibrary(true)}) {
        EXPECT_EQ(FindExport(library, "Blur"), TExport::Found);
        // Another case, a shorter and a longer name, a variable, and a function that is only
        // imported.
        for (const char* name : {"blur", "Blu", "Blurs", "Size", "puts"})
            EXPECT_EQ(FindExport(library, name), TExport::Missing) << name;
        for (qsizetype at = 0; at < library.size(); ++at) {
            EXPECT_EQ(FindExport(library.left(at), "Blur"), TExport::NoLibrary) << at;
            // A bent byte may leave a readable library or none, but it must not make up a name.
            EXPECT_NE(FindExport(QByteArray(library).replace(at, 1, "\xFF"), "Other"), TExport::Found) << at;
        }
    }
    EXPECT_EQ(FindExportInFile("/", "Blur"), TExport::NoLibrary);
}
