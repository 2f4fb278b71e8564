/*
 * Looks for an exported function name in the bytes of an ELF or PE library. FindExport tells the
 * two apart by their first bytes, then ElfExports walks the section headers to the dynamic
 * symbols, or PeExports follows the export directory through the section table. Both cut the file
 * into TParts, whose bounds checks turn a wrong offset or length into TDamaged; FindExport catches
 * it and answers NoLibrary. FindExportInFile maps a file and passes its bytes on.
 */
#include "formats/library_exports.h"

#include "platform/files.h"

#include <QFile>

#include <vector>

namespace
{
struct TDamaged
{
};

// A part of the file. Whatever reaches beyond it throws TDamaged.
struct TPart
{
    QByteArrayView Bytes;
    bool BigEndian = false;

    uint64_t Size() const { return Bytes.size(); }

    TPart Part(uint64_t at, uint64_t length) const
    {
        // Written as a subtraction because at + length could wrap around 64 bits and pass the
        // check.
        if (at > Size() || length > Size() - at)
            throw TDamaged();
        return {Bytes.sliced(qsizetype(at), qsizetype(length)), BigEndian};
    }
    TPart From(uint64_t at) const { return Part(at, Size() - at); }

    uint64_t Number(uint64_t at, int length) const
    {
        const QByteArrayView digits = Part(at, length).Bytes;
        uint64_t number = 0;
        // Takes the most significant byte first. The bytes 50 45 give 0x4550 when little-endian
        // and 0x5045 when big-endian.
        for (int i = 0; i < length; ++i)
            number = number << 8 | uint8_t(digits[BigEndian ? i : length - 1 - i]);
        return number;
    }

    bool StartsWithName(const QByteArray& name) const
    {
        // The zero byte has to follow, or open would also match openat. A name cut off by the end
        // of the part throws.
        return Bytes.startsWith(name) && Number(name.size(), 1) == 0;
    }
};

bool ElfExports(TPart file, const QByteArray& name)
{
    constexpr int Program = 2, SharedObject = 3, DynamicSymbols = 11, Function = 2, IndirectFunction = 10;
    const uint64_t bits = file.Number(4, 1);
    const bool wide = bits == 2;
    const int word = wide ? 8 : 4, symbolsize = wide ? 24 : 16;
    file.BigEndian = file.Number(5, 1) == 2;
    if (const uint64_t kind = file.Number(16, 2);
        (bits != 1 && !wide) || (kind != Program && kind != SharedObject))
        throw TDamaged();

    // Fields behind the addresses shift with the word size: 34 + 3 * word is 46 in a 32-bit file
    // and 58 in a 64-bit one.
    const uint64_t headersize = file.Number(34 + 3 * word, 2), count = file.Number(36 + 3 * word, 2);
    const TPart headers = file.Part(file.Number(24 + 2 * word, word), count * headersize);
    const auto header = [&](uint64_t index) { return headers.Part(index * headersize, headersize); };
    const auto content = [&](const TPart& section) {
        return file.Part(section.Number(8 + 2 * word, word), section.Number(8 + 3 * word, word));
    };
    for (uint64_t index = 0; index < count; ++index) {
        const TPart section = header(index);
        if (section.Number(4, 4) != DynamicSymbols)
            continue;
        const TPart symbols = content(section), names = content(header(section.Number(8 + 4 * word, 4)));
        for (uint64_t at = 0; at < symbols.Size(); at += symbolsize) {
            const TPart symbol = symbols.Part(at, symbolsize);
            const uint64_t info = symbol.Number(wide ? 4 : 12, 1), type = info & 15;
            // The upper four bits are the binding and section 0 marks an import: an info of 0x12
            // is a global function, and it counts only when defined here.
            const bool local = info >> 4 == 0, defined = symbol.Number(wide ? 6 : 14, 2) != 0;
            if (defined && !local && (type == Function || type == IndirectFunction) &&
                names.From(symbol.Number(0, 4)).StartsWithName(name))
                return true;
        }
        return false;
    }
    // Without a dynamic symbol table the answer is NoLibrary, not Missing.
    throw TDamaged();
}

bool PeExports(const TPart& file, const QByteArray& name)
{
    constexpr int Signature = 0x4550, Narrow = 0x10B, Wide = 0x20B, SectionSize = 40, MostSections = 96;
    const TPart head = file.From(file.Number(60, 4)), optional = head.Part(24, head.Number(20, 2));
    const uint64_t magic = optional.Number(0, 2), count = head.Number(6, 2);
    if (head.Number(0, 4) != Signature || (magic != Narrow && magic != Wide) || count > MostSections)
        throw TDamaged();

    // Tables name their places by the addresses that they would have in memory.
    std::vector<std::pair<uint64_t, TPart>> sections;
    for (uint64_t index = 0; index < count; ++index) {
        const TPart section = head.Part(24 + optional.Size() + index * SectionSize, SectionSize);
        sections.emplace_back(section.Number(12, 4), file.Part(section.Number(20, 4), section.Number(16, 4)));
    }
    // An address counts from the start of its section: 0x1010 in a section that starts at 0x1000
    // is byte 0x10 of its content. The part returned runs to the end of that content.
    const auto from = [&](uint64_t address) {
        for (const auto& [start, content] : sections)
            if (address >= start && address - start < content.Size())
                return content.From(address - start);
        throw TDamaged();
    };

    const TPart directories = optional.From(magic == Wide ? 108 : 92); // their count, then the exports
    // A library without an export directory is valid but exports nothing, hence Missing.
    if (directories.Number(0, 4) == 0 || directories.Number(4, 4) == 0)
        return false;
    const TPart exports = from(directories.Number(4, 4));
    const uint64_t named = exports.Number(24, 4);
    const TPart names = named == 0 ? TPart() : from(exports.Number(32, 4)).Part(0, 4 * named);
    for (uint64_t at = 0; at < names.Size(); at += 4)
        if (from(names.Number(at, 4)).StartsWithName(name))
            return true;
    return false;
}
}

TExport FindExport(QByteArrayView library, const QByteArray& name)
{
    const bool elf = library.startsWith("\177ELF");
    if (!elf && !library.startsWith("MZ"))
        return TExport::NoLibrary;
    try {
        return (elf ? ElfExports({library}, name) : PeExports({library}, name)) ? TExport::Found
                                                                                : TExport::Missing;
    } catch (const TDamaged&) {
        return TExport::NoLibrary;
    }
}

TExport FindExportInFile(const QString& path, const QByteArray& name)
{
    QFile file(path);
    const uchar* const bytes = OpenToRead(file) ? file.map(0, file.size()) : nullptr;
    return bytes ? FindExport({bytes, file.size()}, name) : TExport::NoLibrary;
}
