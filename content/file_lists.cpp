#include "content.h"

#include "platform/settings.h"

#include <QFile>

#include <stdexcept>

namespace
{
void Save(const TIni& ini)
{
    if (!ini.Save())
        throw std::runtime_error("cannot write a list");
}

TIni Fresh(const QString& file)
{
    QFile::remove(file);
    return TIni(file);
}
}

void MakeFileTypes(const QString& program)
{
    constexpr struct
    {
        const char *Extension, *Title;
        bool Save;
    } types[] = {{"png", "PNG 图像", true},    {"ico", "图标文件", true},  {"tif", "TIFF 图像", false},
                 {"tiff", "TIFF 图像", false}, {"tga", "TGA 图像", false}, {"webp", "WebP 图像", false}};
    TIni ini = Fresh(program + "Ext.ini");
    ini.SetValue("Application", "Count", QString::number(std::size(types)));
    int number = 0;
    for (const auto& type : types) {
        const QString section = QString::number(++number);
        ini.SetValue(section, "Ext", type.Extension);
        ini.SetValue(section, "Title", type.Title);
        ini.SetValue(section, "LoadDLL", "builtin");
        ini.SetValue(section, "SaveDLL", type.Save ? "builtin" : "null");
        ini.SetValue(section, "SaveDialog", "0");
    }
    ini.SetValue("Other", "DLL", "builtin");
    Save(ini);
}

void MakeImagePresets(const QString& program)
{
    enum TUnit
    {
        Pixels,
        Centimetres,
        Inches,
        Millimetres
    };
    constexpr struct
    {
        const char *Name, *Width, *Height;
        TUnit Unit;
        int Dpi;
    } presets[] = {{"A4 纸", "210", "297", Millimetres, 300},
                   {"A3 纸", "297", "420", Millimetres, 300},
                   {"A5 纸", "148", "210", Millimetres, 300},
                   {"B5 纸", "176", "250", Millimetres, 300},
                   {"16 开", "185", "260", Millimetres, 300},
                   {"1 寸证件照", "2.5", "3.5", Centimetres, 300},
                   {"2 寸证件照", "3.5", "4.9", Centimetres, 300},
                   {"5 寸照片", "5", "3.5", Inches, 300},
                   {"6 寸照片", "6", "4", Inches, 300},
                   {"7 寸照片", "7", "5", Inches, 300},
                   {"8 寸照片", "8", "6", Inches, 300},
                   {"10 寸照片", "10", "8", Inches, 300},
                   {"12 寸照片", "12", "10", Inches, 300},
                   {"全高清屏幕 1920 x 1080", "1920", "1080", Pixels, 96},
                   {"2K 屏幕 2560 x 1440", "2560", "1440", Pixels, 96},
                   {"4K 屏幕 3840 x 2160", "3840", "2160", Pixels, 96},
                   {"手机屏幕 1080 x 2340", "1080", "2340", Pixels, 96},
                   {"正方形 1080 x 1080", "1080", "1080", Pixels, 96},
                   {"头像 400 x 400", "400", "400", Pixels, 96}};
    TIni ini = Fresh(program + "NewList.ini");
    ini.SetValue("NewImage", "Count", QString::number(std::size(presets)));
    int number = 0;
    for (const auto& preset : presets) {
        const QString section = QString::number(++number);
        ini.SetValue(section, "Name", preset.Name);
        ini.SetValue(section, "Width", preset.Width);
        ini.SetValue(section, "Height", preset.Height);
        ini.SetValue(section, "Unit", QString::number(preset.Unit));
        ini.SetValue(section, "DPI", QString::number(preset.Dpi));
        ini.SetValue(section, "BackImage", "");
        ini.SetValue(section, "BackType", "0");
        ini.SetValue(section, "Delete", "0");
    }
    Save(ini);
}
