/*
 * Puts together the types that the dialogs offer and answers questions about extensions. OpenTypes
 * and SaveTypes pass their layered types to Types, which adds the fixed pictures and those extra
 * types whose Load or Save flag is set. Ext.ini is read again on each call, so nothing is kept
 * between dialogs.
 */
#include "ui/file_types.h"

#include "platform/files.h"
#include "platform/settings.h"
#include "platform/texts.h"

#include <QFileInfo>

static const TFileType Layered{"Korvane多图层图像", {"kvl"}}, OlderLayered{"Talmery多图层图像", {"qzl"}};
static const std::vector<TFileType> Pictures{{"Windows 位图文件", {"bmp"}},
                                             {"JPEG 图像", {"jpg", "jpeg"}},
                                             {"GIF 图像", {"gif"}},
                                             {"图元文件", {"wmf"}},
                                             {"增强的元文件", {"emf"}}};

QString TFileType::Filter() const
{
    // For the JPEG type this ends in " (*.jpg *.jpeg)".
    return Title + " (*." + Extensions.join(" *.") + ')';
}

static QString TypesFile()
{
    return ContentRootPath() + "Ext.ini";
}

std::vector<TExtraType> ExtraTypes()
{
    const TIni ini(TypesFile());
    // A missing count means no extra types, and a huge one stops at 1000 sections.
    const int count = std::min(LenientInt(ini.Value("Application", "Count").value_or("0")), 1000);
    std::vector<TExtraType> types;
    // The sections are named by number, from 1 to the count.
    for (int i = 1; i <= count; ++i) {
        const auto text = [&](const char* key, const QString& missing) {
            return ini.Value(QString::number(i), key).value_or(missing);
        };
        const auto on = [&](const char* key, const char* missing) {
            return LenientInt(text(key, missing)) != 0;
        };
        // A missing key counts as "null", in any case of letters, and both mean that the type is
        // not offered.
        const auto served = [&](const char* key) { return text(key, "null").toLower() != "null"; };
        TExtraType type;
        type.Extension = text("Ext", {});
        // A section without an extension is passed over, so the numbering may have gaps.
        if (type.Extension.isEmpty())
            continue;
        type.Title = text("Title", type.Extension + " 文件");
        type.Load = served("LoadDLL");
        type.Save = served("SaveDLL") && !QStringList{"tif", "tiff", "tga"}.contains(type.Extension);
        type.AskDepth = on("SaveDialog", "0");
        type.Depths = {on("1Bit", "1"),  on("4Bit", "1"),  on("8Bit", "1"),
                       on("16Bit", "1"), on("24Bit", "1"), on("32Bit", "1")};
        types.push_back(type);
    }
    return types;
}

// The fixed types, then the extra ones that a dialog offers.
static std::vector<TFileType> Types(std::vector<TFileType> types, bool TExtraType::*offered)
{
    types.insert(types.end(), Pictures.begin(), Pictures.end());
    for (const TExtraType& type : ExtraTypes())
        if (type.*offered)
            types.push_back({type.Title, {type.Extension}});
    return types;
}

std::vector<TFileType> OpenTypes()
{
    std::vector<TFileType> types = Types({Layered, OlderLayered}, &TExtraType::Load);
    // Gathers the extensions of every type in the list, and goes to the front only after the loop.
    // "所有文件" is added later, so its "*" does not get into this filter.
    TFileType all{"所有支持的格式", {}};
    for (const TFileType& type : types)
        all.Extensions += type.Extensions;
    types.insert(types.begin(), all);
    if (IniReadStr("Other", "DLL", "null", TypesFile()).toLower() != "null")
        types.push_back({"所有文件", {"*"}});
    return types;
}

std::vector<TFileType> SaveTypes()
{
    return Types({Layered}, &TExtraType::Save);
}

bool IsLayered(const QString& path)
{
    return (Layered.Extensions + OlderLayered.Extensions).contains(ExtensionOf(path));
}

bool UsualQzlPair()
{
    return IniReadInt("Application", "SaveProc", 1, ContentRootPath() + "qzimage.ini") != 0;
}

QString ExtensionOf(const QString& path)
{
    // Only the part after the last dot counts: "a.b.JPG" gives "jpg".
    return QFileInfo(path).suffix().trimmed().toLower();
}

QString WithExtension(const QString& path, const QString& extension)
{
    // Taken as it stands, not through ExtensionOf, because its length is cut from the path.
    // "a.jpeg" loses 5 characters with the dot and becomes "a.bmp".
    const QString old = QFileInfo(path).suffix();
    return (old.isEmpty() ? path : path.chopped(old.size() + 1)) + '.' + extension;
}
