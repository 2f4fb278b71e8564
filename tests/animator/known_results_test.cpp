/*
 * Replays the rows of animator.tsv and compares what each operation does with the recorded text.
 * Check picks the rows of one operation, Described builds the animation from a row's input, the
 * test's own function runs the operation, and Description, Saved or Fingerprint turns the outcome
 * back into text. The wording, order and omitted defaults are therefore part of the recorded data,
 * and changing them here makes rows differ.
 */
#include "animation/pictures.h"
#include "animation/sheets.h"
#include "animator/animator_test.h"
#include "animator/file_commands.h"
#include "codecs/pictures.h"
#include "platform/canvas.h"
#include "support/golden.h"
#include "support/test_data.h"

using namespace kvatmake;

namespace
{
void SetField(TAmnrcd& frame, const QString& key, const QString& value)
{
    // Takes the i-th number of a comma-separated list; a missing or unreadable one counts as 0.
    const auto number = [](const QString& list, int i) { return list.section(',', i, i).toInt(); };
    if (key == "nStop") {
        frame.nStop = value.toInt();
    } else if (key == "nDisposal") {
        frame.nDisposal = TDisposalMethod(value.toInt());
    } else if (key == "nBackColor") {
        frame.nBackColor = {number(value, 0), number(value, 1)};
    } else if (key == "nTransparent") {
        frame.nTransparent = value == "1";
    } else if (key == "nKSFS") {
        frame.nKSFS = value == "1";
    } else if (key.startsWith("at(")) {
        // The position sits in the key itself, without an equals sign. For "at(3,4)", mid(3)
        // leaves "3,4)" and gives 3, while chopped(1) leaves "at(3,4" and gives 4.
        frame.MoveTo({number(key.mid(3), 0), number(key.chopped(1), 1)});
    } else if (key == "paint") {
        // Each box is x, y, width, height and colour. The colour is everything from the fifth item
        // on, so it may hold commas itself. The frame needs its picture first, so the picture's
        // word must stand before paint in the row.
        TBitmap bmp = *frame.nBmp;
        for (const QString& box : value.split(';'))
            TCanvas(bmp).Draw(number(box, 0), number(box, 1),
                              Filled(number(box, 2), number(box, 3), TScene::ColorFrom(box.section(',', 4))));
        frame.nBmp = bmp;
    } else {
        // Any word not matched above is taken for the name of a picture, so a new field needs its
        // own branch before this one.
        frame.nBmp = PictureOf(key).colors;
    }
}

TAnimation Described(const QString& input)
{
    const QStringList parts = input.split(" | ");
    const auto head = [&](const QString& before) {
        // Finds the first digits that follow the given text: in "canvas=40x30", "x" yields 30. A
        // heading without the text yields 0.
        return QRegularExpression(before + "(\\d+)").match(parts[0]).captured(1).toInt();
    };
    TAnimation amn{head("canvas="), head("x"), head("FrameLoopCnt="), head("Selid=")};
    for (const QString& part : parts.mid(1)) {
        TAmnrcd& frame = amn.Frames.emplace_back();
        // Words apply from left to right, and only the first equals sign separates key from value.
        for (const QString& word : part.split(' '))
            SetField(frame, word.section('=', 0, 0), word.section('=', 1));
    }
    return amn;
}

QString Description(const TAnimation& amn, const QString& more)
{
    QString text = QString::asprintf("canvas=%dx%d FrameCnt=%d FrameLoopCnt=%d Selid=%d", amn.AWidth,
                                     amn.AHeight, amn.FrameCnt(), amn.FrameLoopCnt, amn.Selid) +
                   more;
    for (const TAmnrcd& f : amn.Frames) {
        text += QString("| pos=%1,%2 data=%3 ")
                    .arg(f.nLeft)
                    .arg(f.nTop)
                    .arg(Fingerprint(In24Bits(*f.nBmp)))
                    .prepend(' ') +
                QString::asprintf("nStop=%d nDisposal=%d nPal=%d nBackColor=%d,%d nTransparent=%d nKSFS=%d",
                                  f.nStop, f.nDisposal, f.nPal, f.nBackColor.x, f.nBackColor.y,
                                  f.nTransparent, f.nKSFS);
    }
    // Fields with their usual value are dropped, which keeps the rows short. The word boundary
    // matters: without it, nStop=500 would lose its first part and leave a stray 0.
    return text.remove(
        QRegularExpression(" (nStop=50|nDisposal=2|nPal=2|nBackColor=0,0|nTransparent=0|nKSFS=0)\\b"));
}

QString Truth(bool value)
{
    return value ? "true" : "false";
}

class KnownResults : public AnimatorTest
{
protected:
    using TRun = std::function<QString(const QString& argument, const TAnimation& amn)>;

    void Check(const QString& operation, const TRun& run)
    {
        const auto rows = ClaimRows("animator.tsv", [&](const QString& name) { return name == operation; });
        // Without this, an operation whose name matches no row would pass without checking
        // anything.
        EXPECT_FALSE(rows.empty());
        for (const TTableRow& row : rows)
            EXPECT_EQ(run(row.Arguments.section('=', 1), Described(row.Input)).toStdString(),
                      row.Expect.toStdString())
                << row.Case.toStdString();
    }

    // Reduces the project file to its size and checksum, so a row can stand for every byte of it.
    QString Saved(const TAnimation& amn)
    {
        QFile file(Path("snapshot"));
        EXPECT_TRUE(SaveProject(amn, file.fileName()) && file.open(QIODevice::ReadOnly));
        const QByteArray bytes = file.readAll();
        return QString("%1:%2").arg(bytes.size()).arg(CrcText(bytes.data(), bytes.size()));
    }

    QString Active() { return Description(Amn(), " docchanged=" + Truth(main.ActiveDocument()->docchanged)); }
};
}

TEST_F(KnownResults, Snapshots)
{
    // The "result=true" is fixed text; a save that fails shows up through the expectation in
    // Saved.
    Check("SaveProject",
          [&](const QString&, const TAnimation& amn) { return "result=true file=" + Saved(amn); });
    // The animation is taken by value because loading writes into it. After a failed load it is
    // still described, so the row also fixes what such a load leaves behind.
    Check("LoadProject", [&](const QString& name, TAnimation amn) {
        const bool loaded = LoadProject(amn, TestData("animator/" + name));
        return QString("result=" + Truth(loaded) + ' ' +
                       Description(amn, loaded ? " saved=" + Saved(amn) : QString()));
    });
}

TEST_F(KnownResults, OpenedGifs)
{
    Check("LoadFileName", [&](const QString& name, const TAnimation&) {
        // After a failure the active document says nothing about this file, so only the result is
        // compared.
        return LoadFileName(main, TestData("animator/" + name)) ? "result=true " + Active() : "result=false";
    });
}

TEST_F(KnownResults, ShownFrames)
{
    // One row can ask for several frames: "0;2" gives two fingerprints joined by a bar.
    Check("GetDHBitmap", [](const QString& indexes, const TAnimation& amn) {
        QStringList answers;
        for (const QString& index : indexes.split(';'))
            answers << "data=" + Fingerprint(GetDHBitmap(amn, index.toInt()));
        return answers.join(" | ");
    });
}

TEST_F(KnownResults, Slimming)
{
    Check("N45Click", [&](const QString&, const TAnimation& amn) {
        Open(amn);
        Click("N45Click");
        return Active();
    });
}

TEST_F(KnownResults, Sheets)
{
    Check("GetActImageInfo", [](const QString& name, const TAnimation&) {
        const TSheetInfo info = GetActImageInfo(name);
        return QString::asprintf("tmpw=%d tmph=%d tmpspeed=%d", info.tmpw, info.tmph, info.tmpspeed);
    });
    Check("N74Click", [&](const QString& caption, const TAnimation& amn) {
        // The table writes a space in a name as %20, since spaces separate the fields of an
        // answer. It is decoded here and encoded again for the name below.
        Open(amn).SetUnnamed(QString(caption).replace("%20", " "));
        QString answer;
        // Serves the first dialog: lists the choices as "items=a,b", then the one that is
        // preselected.
        const auto list = [&](QDialog& dialog) {
            const auto& Cb1 = Control<QComboBox>(dialog, "Cb1");
            for (int i = 0; i < Cb1.count(); ++i)
                answer += (i == 0 ? "items=" : ",") + Cb1.itemText(i);
            answer += " LCnt=" + Cb1.currentText();
        };
        const auto save = [&](QDialog& dialog) {
            // The suggested name has to be read before Choose puts the test's own path in its
            // place.
            answer += " name=" + Control<QLineEdit>(dialog, "fileNameEdit").text().replace(" ", "%20");
            return Choose(Path("sheet.bmp"))(dialog);
        };
        Click("N74Click", {Ok(list), save});
        // The sheet is read back from disk, so the fingerprint covers the writing as well.
        return answer + " dst=" + Fingerprint(LoadPicture(Path("sheet.bmp")).value());
    });
}
