/*
 * Compares camera data and filled-in placeholders with the recorded rows of animator.tsv.
 * ClaimRows picks the rows of one function by name, WordsOf splits their columns into keys and
 * values, and the Told overloads bring each kind of field into the text form of the table.
 */
#include "batch/placeholders.h"
#include "codecs/exif_info.h"
#include "support/golden.h"
#include "support/test_data.h"

#include <gmock/gmock.h>

#include <QTemporaryDir>

using TWords = std::map<std::string, std::string>;

// A column is a list of KEY=VALUE words parted by spaces. Values are percent-encoded and so may
// hold spaces themselves: text=a%20b gives "a b". Only the first = parts key and value.
static TWords WordsOf(const QString& column)
{
    TWords words;
    for (const QString& word : column.split(' '))
        words[word.section('=', 0, 0).toStdString()] =
            QByteArray::fromPercentEncoding(word.section('=', 1).toUtf8()).toStdString();
    return words;
}

static QString Told(const QString& text)
{
    return text;
}
static QString Told(const QStringList& lines)
{
    return lines.join('\n');
}
static QString Told(qint64 number)
{
    return QString::number(number);
}
static QString Told(const TExifRational& value)
{
    return value.RationalText + ':' + QString::number(value.Value);
}
// The number comes first here, unlike in a rational, where it follows the text.
static QString Told(const TExifStringValue& value)
{
    return QString::number(value.Value) + ':' + value.Text;
}

TEST(KnownResults, CameraData)
{
    for (const TTableRow& row :
         ClaimRows("animator.tsv", [](const QString& name) { return name == "TExifInfo"; })) {
        const auto info = ReadExifInfo(TestData("animator/" + row.Arguments.section('=', 1)));
        // A file that cannot be read yields this one key, and the row has to expect nothing else,
        // since the maps are compared whole.
        TWords read{{"error", info ? "false" : "true"}};
        // clang-format off
#define F(name) {#name, Told(info->name).toStdString()}
        // F takes a name both as key and as member, so renaming a field also changes the key
        // looked for in the table.
        if (info)
            read.insert({F(ApertureValue), F(Brightness), F(ColorSpace), F(CompressBitsPerPixel), F(Compression), F(Copyright),
                F(DateTime), F(DateTimeDigitized), F(DateTimeOriginal), F(ExifVersion), F(ExposureBias), F(ExposureProgram),
                F(ExposureTime), F(FNumber), F(Flash), F(FlashPixVersion), F(FocalLength), F(FocalPlaneResolutionUnit),
                F(FocalPlaneXResolution), F(FocalPlaneYResolution), F(ISOSpeedRating), F(ImageDescription), F(ImageHeight),
                F(ImageWidth), F(JpegInterchangeFormat), F(JpegInterchangeLength), F(LightSource), F(Make), F(MakerNotePosition),
                F(MaxAperture), F(MeteringMode), F(Model), F(Orientation), F(PhotometricInterpretation), F(PlanarConfiguration),
                F(RelatedSoundFile), F(ResolutionUnit), F(SamplesPerPixel), F(SensingMethod), F(ShutterSpeed), F(Software),
                F(SubSecTime), F(SubSecTimeDigitized), F(SubSecTimeOriginal), F(ThmImageHeight), F(ThmImageWidth),
                F(ThmOrientation), F(ThmResolutionUnit), F(ThmXResolution), F(ThmYResolution), F(UserComment), F(XResolution),
                F(YResolution)});
        // clang-format on
        EXPECT_THAT(read, testing::ContainerEq(WordsOf(row.Expect))) << qPrintable(row.Case);
    }
}

TEST(KnownResults, Placeholders)
{
    for (const TTableRow& row :
         ClaimRows("animator.tsv", [](const QString& name) { return name == "GetRealTxt"; })) {
        TWords arguments = WordsOf(row.Arguments), input = WordsOf(row.Input);
        const auto time = [&](const char* key) {
            return QDateTime::fromString(input[key].c_str(), Qt::ISODate);
        };
        const QTemporaryDir folder;
        QFile file(folder.filePath(arguments["filename"].c_str())),
            photo(TestData("animator/") + input["filename"].c_str());
        // Unbuffered, so the bytes are in the file before its time is set; a later flush would
        // replace the recorded time with the present.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
        // A row gives either a size, which is filled with zeros, or the name of a photo to copy.
        // One with neither makes std::stoi throw.
        file.write(input.contains("bytes") || !photo.open(QIODevice::ReadOnly)
                       ? QByteArray(std::stoi(input["bytes"]), 0)
                       : photo.readAll());
        file.setFileTime(time("modified"), QFile::FileModificationTime);
        EXPECT_EQ(kvimage::GetRealTxt(arguments["s"].c_str(), std::stoi(arguments["id"]), file.fileName(),
                                      std::stoi(arguments["nwidth"]), std::stoi(arguments["nheight"]),
                                      time("clock"))
                      .toStdString(),
                  WordsOf(row.Expect)["text"]);
    }
    // The name of the file itself holds placeholders. They must come out as they are, so inserted
    // text is not searched again.
    EXPECT_EQ(kvimage::GetRealTxt("%文件名%-%序号%", 7, "/a%文件名%%序号%.jpg", 1, 1), "a%文件名%%序号%-7");
}
