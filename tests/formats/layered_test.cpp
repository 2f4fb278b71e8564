/*
 * Checks how layered documents are read and written: samples of many versions, round trips through
 * the kvl and qzl formats, exact bytes, failing saves and damaged input. Most tests save a
 * document into the temporary folder of the fixture, load it into a second one and compare pixels,
 * or all that FactsOf tells, where an empty Difference means equality. A loaded layer with effects
 * goes through ForgetLengths before that. TrimTextLayer is shared by the whole program, so a test
 * that sets it must also put it back.
 */
#include "codecs/jpeg.h"
#include "formats/layered_files.h"
#include "formats/selection_file.h"
#include "layerstyle/layer_style.h"
#include "model/adjustments.h"
#include "model/images.h"
#include "support/facts.h"
#include "support/golden.h"
#include "support/test_data.h"
#include "text3d/text_layers.h"

#include <gmock/gmock.h>

#include <QDir>
#include <QFile>
#include <QScopedValueRollback>
#include <QTemporaryDir>

#include <csignal>
#include <sys/resource.h>

using namespace testing;

namespace
{
const QString Samples = TestData("formats/");

// A failed assertion only leaves this function, and the calling test goes on. The file is closed
// on return, so it can be loaded at once.
void Write(const QString& path, const QByteArray& bytes)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
}

// Copies the bytes, because a number in a file need not be aligned. The caller must see to it that
// the whole number lies within the bytes.
template <class T> T NumberAt(const QByteArray& bytes, qsizetype at)
{
    T value;
    std::memcpy(&value, bytes.data() + at, sizeof value);
    return value;
}

// Loads a sample and tells all that the document then holds; what fails must change nothing.
TOperation Loading(bool (*load)(TqzImageVcl&, const QString&), int first = 0)
{
    return [=](TScene& scene) {
        // Taken before loading, so that a refused file can be shown to have left the document
        // alone.
        const TFacts before = FactsOf(scene.img);
        scene.img.OnCallMessageBox = [&](const QString& text, int) { scene.Answer("message", text); };
        const bool done = load(scene.img, Samples + scene.Text(0));
        EXPECT_EQ(done ? "" : Difference(before, FactsOf(scene.img)), "");
        const TFacts facts = FactsOf(scene.img, first);
        for (auto fact = facts.begin(); fact != facts.end(); ++fact)
            scene.Answer(fact.key(), fact.value());
        return done;
    };
}

// The lengths of the streams stand in the records that were read.
void ForgetLengths(TqzLayer& layer)
{
    // A document that was never loaded has 0 in these seven places, so without this an otherwise
    // equal copy would count as different.
    layer.nProjectionset.nBmpLen = layer.nInnerProjectionSet.nBmpLen = layer.nOutLightSet.nBmpLen = 0;
    layer.nInnerLightSet.nBmpLen = layer.nInnerBevelSet.nBmpLen = layer.nDrawFrameSet.nBmpLen = 0;
    layer.nDesignAddSet.nBmpLen = 0;
}

struct Layered : Test
{
    QTemporaryDir folder;
    QString Path(const char* name) const { return folder.filePath(name); }
};
}

TEST(Formats, ReadsFilesOfEveryVersion)
{
    CheckTable("formats.tsv", {{"LoadkvlFile", Loading(LoadkvlFile)},
                               {"LoadqzlFile1", Loading(LoadqzlFile1)},
                               {"AddLayerFromqzlFile", Loading(AddLayerFromqzlFile, 1)},
                               {"LoadSaveSelrgn", [](TScene& scene) {
                                    const TFacts before = FactsOf(scene.img);
                                    const bool done = LoadSaveSelrgn(scene.img, Samples + scene.Text(0));
                                    EXPECT_EQ(done ? "" : Difference(before, FactsOf(scene.img)), "");
                                    // The selection is judged by writing it out again: the size
                                    // and checksum of the result go into the answer.
                                    QByteArray saved;
                                    SaveSelRgnToStream(scene.img, saved);
                                    scene.Answer("saved", QString("%1:").arg(saved.size()) +
                                                              CrcText(saved.data(), saved.size()));
                                    return done;
                                }}});
}

// Each reader takes the files of its version and those before.
TEST_F(Layered, NewerVersionsAreReported)
{
    QByteArray unknown = Content(Samples + "layers-263.kvl");
    // Byte 4 is the low half of the version: 263 is 0x0107, and 6 makes it 0x0106, which is 262.
    unknown[4] = 6; // 262 never existed
    Write(Path("262"), unknown);
    const QString first = "文件版本太高，请用更高版本的《Korvane图像处理系统》打开该文件。",
                  second = "图像" + first;
    // An empty message stands for a file that must load in silence. With any other, loading must
    // fail and say just that.
    const struct
    {
        bool (*load)(TqzImageVcl&, const QString&);
        QString file, message;
    } cases[] = {
        {LoadkvlFile1, Samples + "old-257.kvl", first},
        {LoadkvlFile2, Samples + "old-258.kvl", second},
        {LoadkvlFile3, Samples + "old-256.kvl", ""},
        {LoadkvlFile6, Samples + "old-260.kvl", ""},
        {LoadkvlFile6, Samples + "layers-263.kvl", second},
        {LoadkvlFile, Path("262"), second},
        {LoadkvlFileWithZlib, Samples + "layers-263.kvl", ""},
    };
    for (const auto& [load, file, expected] : cases) {
        TqzImageVcl img;
        QString message;
        img.OnCallMessageBox = [&](const QString& text, int) { message = text; };
        EXPECT_EQ(load(img, file), expected.isEmpty()) << file.toStdString();
        EXPECT_EQ(message, expected) << file.toStdString();
    }
}

// Another program may draw the same text larger or smaller.
TEST_F(Layered, EffectsFitTheLettersAsTheyAreDrawn)
{
    const auto drawn = std::make_unique<TqzImageVcl>(), read = std::make_unique<TqzImageVcl>();
    TqzImageVcl& img = *drawn;
    ASSERT_TRUE(img.CreatePicLayers(true, clWhite, 24, 90, 60));
    TkvFont font{};
    SetText(font.nText, "影");
    SetText(font.FontName, "宋体");
    font.FontSize = 30;
    ASSERT_TRUE(CreateTextLayer(img, 5, 5, font) &&
                SetLayerProjection1(img, 1, 0, 80, 3, 3, 0, 4, clBlack, {}));
    // A mark that tells the stored shadow from one drawn anew: if 7 comes back, the shadow was
    // taken from the file.
    img.Layers[1].nProjectionBmp.Fill(7);
    ASSERT_TRUE(SaveTokvlFileWithZlib(img, Path("a")) && LoadkvlFile(*read, Path("a")));
    EXPECT_EQ(read->Layers[1].nProjectionBmp.Row(0)[0], 7);
    // Now the reader draws the text in another size, so the stored shadow no longer fits it. The
    // loading below is only expected, not asserted, since an assertion would leave the test with
    // the switch still on.
    TrimTextLayer = true;
    EXPECT_TRUE(LoadkvlFile(*read, Path("a")));
    TrimTextLayer = false;
    const TBitmap shadow = read->Layers[1].nProjectionBmp;
    EXPECT_FALSE(shadow.SameSize(img.Layers[1].nProjectionBmp));
    // Drawing the shadow once more must change nothing, which proves that the reader had already
    // made it for the new letters.
    EXPECT_TRUE(RefLayerProjection(*read, 1));
    EXPECT_EQ(Fingerprint(shadow), Fingerprint(read->Layers[1].nProjectionBmp));
}

// Older versions made them of the whole layer.
TEST_F(Layered, EffectsFollowTheMaskOfTheirLayer)
{
    const auto img = FullDocument(), read = FullDocument();
    // With the mask switched off, the effects are made of the whole layer. Saved with the mask on
    // again, they are what an older version would have left.
    img->Layers[1].UseMark = false;
    ASSERT_TRUE(RefLayerStyle(*img, 1));
    img->Layers[1].UseMark = true;
    ASSERT_TRUE(SaveTokvlFileWithZlib(*img, Path("a.kvl")) && LoadkvlFile(*read, Path("a.kvl")));
    ForgetLengths(read->Layers[1]);
    // Done only after saving, so the file has the old effects while this document has those that
    // the reader should arrive at.
    ASSERT_TRUE(RefLayerStyle(*img, 1));
    EXPECT_EQ(Difference(FactsOf(*img), FactsOf(*read)), "");
}

TEST_F(Layered, SavedDocumentsComeBack)
{
    const auto img = FullDocument();
    const TFacts saved = FactsOf(*img);
    // Called through a pointer, the functions have no default arguments, so the four texts must be
    // given.
    for (const auto save : {SaveTokvlFileWithZlib, SaveTokvlFile}) {
        ASSERT_TRUE(save(*img, Path("a.kvl"), "", "", "", ""));
        // Saving must not change the document either.
        EXPECT_EQ(Difference(saved, FactsOf(*img)), "");
        TqzImageVcl read;
        ASSERT_TRUE(LoadkvlFile(read, Path("a.kvl")));
        ForgetLengths(read.Layers[1]);
        EXPECT_EQ(Difference(saved, FactsOf(read)), "");
    }
}

// Shapes are drawn anew from their record, but not when somebody has painted on them.
TEST_F(Layered, PaintedShapesKeepTheirPixels)
{
    const auto img = FullDocument();
    // The pixels of this layer were not drawn from a line record, so calling it a line makes it
    // look like one that was painted on.
    img->Layers[2].nType = lkLine;
    ASSERT_TRUE(SaveTokvlFileWithZlib(*img, Path("a.kvl")));
    TqzImageVcl read;
    ASSERT_TRUE(LoadkvlFile(read, Path("a.kvl")));
    EXPECT_EQ(Fingerprint(read.Layers[2].Data), Fingerprint(img->Layers[2].Data));
    EXPECT_EQ(read.Layers[2].nType, lkRaster);
}

// They are drawn anew from their records.
TEST_F(Layered, TextsAndShapesComeBackAsTheyWere)
{
    // The second document is filled as well, so anything that loading fails to replace shows up as
    // a difference.
    const auto img = FullDocument(), read = FullDocument();
    TkvFont font{};
    SetText(font.nText, "字 a");
    SetText(font.FontName, "宋体");
    font.FontSize = 20;
    ASSERT_TRUE(CreateTextLayer(*img, 5, 5, font) && CreateLineLayer(*img, 3, 30, 50, 4, 0xFF, 3, psSolid) &&
                CreateRoundRectLayer(*img, 8, 8, 40, 30, 9, 9, 2, 0xFF, 0xFF00, psSolid, bsSolid));
    img->Layers[2].nRiLiInfo.nDate = 45000;
    ASSERT_TRUE(SaveTokvlFileWithZlib(*img, Path("a.kvl")) && LoadkvlFile(*read, Path("a.kvl")));
    ForgetLengths(read->Layers[1]);
    EXPECT_EQ(Difference(FactsOf(*img), FactsOf(*read)), "");
}

// Three texts of which the reader would refuse the first and draw the second otherwise. They keep their
// pixels, and what they would have cost is there for the third.
TEST_F(Layered, TextsComeBackAsTheyLook)
{
    // Put back at the end of the test, also when an assertion leaves it early.
    const QScopedValueRollback trimmed(TrimTextLayer, true);
    const auto img = NewImage(60, 40);
    TkvFont font{};
    SetText(font.FontName, "宋体");
    // Thirty lines in size 450 are too much for the reader, while a single letter of that size is
    // not.
    for (const auto& [text, size] :
         {std::pair(QString("大标题\r\n").repeated(30), 450), {"ab", 30}, {"字", 450}}) {
        SetText(font.nText, text);
        font.FontSize = size;
        ASSERT_TRUE(CreateTextLayer(*img, 5, 5, font));
    }
    // One changed pixel is enough for the second text to differ from what its record would draw.
    img->Layers[2].Data.Pixels(3)[3].r ^= 255;
    QStringList messages;
    // Only what follows the first line of the message is kept, which is the list of names.
    img->OnCallMessageBox = [&](const QString& text, int) { messages << text.section("\r\n", 1); };
    TqzImageVcl read;
    ASSERT_TRUE(SaveTokvlFileWithZlib(*img, Path("a.kvl")) && LoadkvlFile(read, Path("a.kvl")));
    // Both layers are named in one message, not in one each.
    EXPECT_THAT(messages, ElementsAre(img->Layers[1].nName + "、" + img->Layers[2].nName));
    for (const auto& [layer, kind] : {std::pair(1, lkRaster), {2, lkRaster}, {3, lkText}}) {
        EXPECT_EQ(read.Layers[layer].nType, kind);
        EXPECT_EQ(Fingerprint(read.Layers[layer].Data), Fingerprint(img->Layers[layer].Data)) << layer;
    }
}

TEST_F(Layered, AddedLayersStopAtWhatAFileHolds)
{
    const auto img = FullDocument();
    // The count is set by hand. 251 and five more would be 256, one beyond the limit, while 250
    // and five just reach 255.
    img->LayerCount = 251;
    EXPECT_FALSE(AddLayerFromqzlFile(*img, Samples + "layers.qzl")); // five layers
    img->LayerCount = 250;
    EXPECT_TRUE(AddLayerFromqzlFile(*img, Samples + "layers.qzl"));
    EXPECT_EQ(img->LayerCount, 255);
}

TEST_F(Layered, OldFormatKeepsPicturesMasksAndTexts)
{
    const auto img = FullDocument();
    ASSERT_TRUE(SaveToqzlFile2(*img, Path("a.qzl")));
    TqzImageVcl read;
    ASSERT_TRUE(LoadqzlFile(read, Path("a.qzl")));
    const TFacts saved = FactsOf(*img), found = FactsOf(read);
    // Only what the old format has room for is compared; the effects of the layers are left out.
    for (const char* key : {"canvas", "back", "layers", "current", "L1.name", "L1.pos", "L1.opacity",
                            "L1.mode", "L1.data", "L1.alpha", "L1.mask", "L2.show", "L3.kind", "L3.mask"})
        EXPECT_EQ(found[key], saved[key]) << key;
}

// It has no room for effects and curves, and little for texts, which then keep their pixels.
TEST_F(Layered, OldFormatTellsWhatItCannotHold)
{
    // "holds" is what QzlHoldsAll must answer before saving, "kind" is what the text layer has
    // become after loading.
    const struct
    {
        const char* name;
        void (*change)(TqzLayer& layer);
        bool holds;
        TLayerKind kind;
    } cases[] = {
        {"plain", [](TqzLayer& layer) { layer.nFont.FontStyle = fsBold; }, true, lkText},
        {"rich",
         [](TqzLayer& layer) {
             layer.nFont.nUseRTF = true;
             layer.nFont.FillMode = 1;
             layer.nFont.nTextFontID[0] = 1; // a slot whose font is small
         },
         false, lkRaster},
        {"turned", [](TqzLayer& layer) { SetLayerAngle(layer.nFont, 30); }, false, lkRaster},
        {"wrapped", [](TqzLayer& layer) { layer.nFont.nMaxWidth = 30; }, false, lkRaster},
        {"free",
         [](TqzLayer& layer) {
             layer.nFont.nStyle = tsFree;
             SetFreeLetter(layer.nFont, 1, {{20, 30}});
         },
         false, lkRaster},
        {"styled", [](TqzLayer& layer) { layer.nColorAdd = true; }, false, lkText},
        {"curves",
         [](TqzLayer& layer) {
             layer.nType = lkCurve;
             SetCurvesSet(layer, {0, {TToneCurve{{{0, 0}, {255, 255}}}}});
         },
         false, lkCurve},
    };
    for (const auto& [name, change, holds, kind] : cases) {
        SCOPED_TRACE(name);
        const auto img = NewImage(60, 40);
        TkvFont font{};
        SetText(font.nText, "字 ab 文");
        SetText(font.FontName, "宋体");
        font.FontSize = 20;
        ASSERT_TRUE(CreateTextLayer(*img, 5, 5, font));
        // The change comes before drawing, so that the pixels compared below already show it.
        change(img->Layers[1]);
        ReDrawTextLayer(*img, 1);
        // Neither saving nor loading may show a message here. Whether something is lost has to be
        // asked with QzlHoldsAll.
        img->OnCallMessageBox = [](const QString& text, int) { ADD_FAILURE() << text.toStdString(); };
        EXPECT_EQ(QzlHoldsAll(*img), holds);
        TqzImageVcl read;
        ASSERT_TRUE(SaveToqzlFile(*img, Path("a.qzl")) && LoadqzlFile(read, Path("a.qzl")));
        EXPECT_EQ(read.Layers[1].nType, kind);
        // The layer stays a curve layer, but its curves come back as the default ones.
        if (kind == lkCurve)
            EXPECT_EQ(CurvesSetOf(read.Layers[1]).Tables, TCurvesSet().Tables);
        else
            EXPECT_EQ(Fingerprint(read.Layers[1].Data), Fingerprint(img->Layers[1].Data));
    }
}

// Bytes that other programs and older files rely on.
TEST_F(Layered, WritesTheExactBytes)
{
    TqzImageVcl img;
    img.LayerCount = 1;
    // The name ends in characters of two bytes, so that it cannot simply be cut at any byte.
    img.Layers[0].nName = QString(31, 'x') + "字字";
    img.Layers[0].nLayerGroup = 3;
    img.Layers[0].Data = PictureOf("P(10,10)").colors;
    img.Layers[0].mark8 = PictureOf("P(10,10)").alpha;
    img.PicWidth = 1000;
    img.PicHeight = 500;
    // This takes 1 + 20 * 2 = 41 bytes, more than the head has room for.
    img.nfiletitle = "a" + QString(20, QChar(u'题'));
    img.ShowBmp = TBitmap(1000, 500);

    ASSERT_TRUE(SaveTokvlFile(img, Path("a.kvl")));
    const QByteArray plain = Content(Path("a.kvl"));
    // Bytes 4 and 5 are the version with the low byte first: 0x0107 is 263.
    EXPECT_EQ(plain.left(6), QByteArray("KVL\0\x07\x01", 6));
    // The length stands before the text. 29 is the "a" and 14 whole characters; the next one would
    // need 31.
    EXPECT_EQ(plain[40], 29); // no half character
    const auto thumbnail = [](const QByteArray& file) {
        // The thumbnail begins right behind the head of 1044 bytes, and its length stands at 32.
        const auto jpeg = ReadJpeg(file.mid(1044, NumberAt<int>(file, 32)));
        return jpeg ? TSize{jpeg->Bitmap.Width(), jpeg->Bitmap.Height()} : TSize{};
    };
    // The longer side is brought to 128 and the other follows: 500 * 128 / 1000 is 64. The packed
    // format below uses 100 instead.
    EXPECT_EQ(thumbnail(plain), (TSize{128, 64}));
    // The head tells at 36 where the first layer record begins, which is directly behind the
    // thumbnail.
    const int layer = NumberAt<int>(plain, 36);
    EXPECT_EQ(layer, 1044 + NumberAt<int>(plain, 32));
    // The group, 3, stands in the lower half. The upper half is a fixed mark that must be there
    // too.
    EXPECT_EQ(NumberAt<uint32_t>(plain, layer + 21272), 0x58580003u);
    // A bitmap of 10 by 10 with four bytes a pixel: 54 bytes of headers and 400 of pixels.
    EXPECT_EQ(NumberAt<int>(plain, layer + 13872), 54 + 400);
    // The streams begin behind the record, which is 21280 bytes long.
    EXPECT_EQ(plain.mid(layer + 21280, 2), "BM");
    // Reads to the end of the file, so nothing but this mark may follow the only stream when there
    // is no selection.
    EXPECT_EQ(plain.mid(layer + 21280 + 454), "LESU");

    ASSERT_TRUE(SaveTokvlFileWithZlib(img, Path("a.kvl")));
    const QByteArray packed = Content(Path("a.kvl"));
    EXPECT_EQ(thumbnail(packed), (TSize{100, 50}));
    const int stream = NumberAt<int>(packed, 36) + 21280;
    EXPECT_EQ(NumberAt<int>(packed, stream), 1);
    // These two bytes open a zlib stream of the fastest level, so another level would change them.
    EXPECT_EQ(packed.mid(stream + 8, 2), "\x78\x01");

    // At a width of 100 the height would be 2 * 100 / 1000, or 0.2.
    img.PicHeight = 2; // a side of the thumbnail would round to 0
    EXPECT_TRUE(SaveTokvlFileWithZlib(img, Path("a.kvl")));
    EXPECT_TRUE(SaveToqzlFile(img, Path("a.qzl")));
}

TEST_F(Layered, CalendarSettingsTakeThePlaceOfTitleAndMemo)
{
    const auto img = FullDocument();
    // The name makes this the calendar layer. Its index, 2, then appears in the title, and the
    // fonts and names of the days fill the memo, while the author stays.
    img->Layers[2].nName = "日历";
    img->Layers[2].nGraphic.nPenWidth = 1;
    TqzImageVcl read;
    ASSERT_TRUE(SaveTokvlFileWithZlib(*img, Path("a.kvl")) && LoadkvlFile(read, Path("a.kvl")));
    EXPECT_EQ(read.nfiletitle, "日历层=2");
    EXPECT_EQ(read.nfilememo, "宋体^宋体^宋体^星期一^星期二^星期三^星期四^星期五^星期六^星期日");
    EXPECT_EQ(read.nfilewriter, "作者");
}

TEST_F(Layered, ThreadsChangeNoByte)
{
    const auto img = FullDocument();
    const TPlanes large = PictureOf("N(1200,700,3)"); // three chunks
    img->Layers[0].Data = large.colors;
    img->Layers[0].mark8 = large.alpha;
    // Written before the threads are switched on, this file is the measure for the other one.
    ASSERT_TRUE(SaveTokvlFileWithZlib(*img, Path("one.kvl")));
    img->CanUseThread = true;
    img->ThreadCount = 8;
    ASSERT_TRUE(SaveTokvlFileWithZlib(*img, Path("eight.kvl")));
    // The order of the chunks must not depend on which thread is done first.
    EXPECT_EQ(Content(Path("one.kvl")), Content(Path("eight.kvl")));
    TqzImageVcl read;
    read.CanUseThread = true;
    read.ThreadCount = 8;
    ASSERT_TRUE(LoadkvlFile(read, Path("eight.kvl")));
    EXPECT_EQ(Fingerprint(read.Layers[0].Data), Fingerprint(large.colors));
}

TEST_F(Layered, AFailedSaveKeepsTheOldFile)
{
    const auto img = FullDocument();
    Write(Path("old"), "precious");
    // The count includes "." and "..", so 3 means that the old file is alone and no temporary file
    // was left behind.
    const auto kept = [&] { return Content(Path("old")) == "precious" && QDir(folder.path()).count() == 3; };
    using TSave = bool (*)(const TqzImageVcl&, const QString&);
    // The wrappers fill in the default arguments, so that all four functions fit one type.
    const TSave saves[] = {[](const TqzImageVcl& i, const QString& f) { return SaveTokvlFileWithZlib(i, f); },
                           [](const TqzImageVcl& i, const QString& f) { return SaveTokvlFile(i, f); },
                           [](const TqzImageVcl& i, const QString& f) { return SaveToqzlFile(i, f); },
                           SaveSelRgn};

    // A full disk: no file may grow beyond a few bytes.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    // Only the soft limit is lowered, because a process without privileges could not raise the
    // hard one again. With the signal ignored, a write beyond the limit returns an error and does
    // not end the process.
    const rlimit small{100, old.rlim_max};
    for (const TSave save : saves) {
        setrlimit(RLIMIT_FSIZE, &small);
        const bool done = save(*img, Path("old"));
        // Lifted before anything is checked, as the report of a failure may itself go to a file.
        setrlimit(RLIMIT_FSIZE, &old);
        EXPECT_FALSE(done);
        EXPECT_TRUE(kept());
    }

    // One more layer than a file can count. Saving the selection is left out, since it is not
    // bound by the number of layers.
    img->LayerCount = 256;
    for (const TSave save : {saves[0], saves[1], saves[2]})
        EXPECT_FALSE(save(*img, Path("old")));
    EXPECT_TRUE(kept());
    img->LayerCount = 4;

    // A file that is write-protected is replaced all the same.
    QFile::setPermissions(Path("old"), QFileDevice::ReadOwner);
    EXPECT_TRUE(SaveTokvlFileWithZlib(*img, Path("old")));
    EXPECT_EQ(Content(Path("old")).left(3), "KVL");
}

// Cut or bent anywhere, a file gives an error or a document, never a half one.
TEST_F(Layered, DamagedFilesLeaveTheDocument)
{
    for (const char* name :
         {"old-256.kvl", "old-258.kvl", "old-261.kvl", "layers-263.kvl", "masks-264.kvl", "layers.qzl"}) {
        SCOPED_TRACE(name);
        const auto load = QString(name).endsWith("qzl") ? LoadqzlFile : LoadkvlFile;
        const QByteArray whole = Content(Samples + name);
        auto img = FullDocument();
        const TFacts before = FactsOf(*img);
        int refused = 0;
        // Returns whether the bytes were loaded. A refusal must leave the document as it was.
        // After a success the document is made anew, since the next refusal is again compared with
        // the facts taken at the start.
        const auto attempt = [&](const QByteArray& bytes) {
            Write(Path("a"), bytes);
            if (!load(*img, Path("a"))) {
                ++refused;
                EXPECT_EQ(Difference(before, FactsOf(*img)), "");
                return false;
            }
            // A bent file that loads may hold odd values, but its counts and its current layer
            // must stay within bounds.
            EXPECT_TRUE(img->LayerCount > 0 && img->CurrID < img->LayerCount && img->CKLines.size() <= 101);
            img = FullDocument();
            return true;
        };
        const int records = NumberAt<int>(whole, 36);
        // The layers end where the selection begins, or four bytes before the end when there is
        // none. A cut behind that point could still give a document.
        const int end =
            int(whole.contains("DLES") ? whole.lastIndexOf("DLES") : whole.size() - 4); // of the layers
        // The cuts fall inside the head, right behind it, at the start of the first record, within
        // the records and streams, and just before the last layer is complete.
        for (const int length : {0, 3, 1043, 1044, records, records + 1, records + 2000, end / 2, end - 3})
            EXPECT_FALSE(attempt(whole.left(length))) << length;

        // The fields of the head, of the first record and of its first stream take absurd values in turn.
        refused = 0;
        // In these two files the first stream begins 21280 bytes behind the start of the record;
        // the others are bent around 2304.
        const int stream =
            records +
            (name == std::string("layers-263.kvl") || name == std::string("masks-264.kvl") ? 21280 : 2304);
        // Steps of 2 through the first 40 bytes, then a jump over the rest of the head and the
        // thumbnail to the record. That is sampled every 301 bytes, and from 40 bytes before the
        // stream every 6.
        for (int at = 4; at < stream + 60; at += at < 40 ? 2 : at >= stream - 40 ? 6 : 301) {
            if (at >= 40 && at < records)
                at = records;
            // Four such bytes make a huge positive number or, as a signed one, -1.
            for (const char value : {'\x7F', '\xFF'}) {
                QByteArray bent = whole;
                std::fill_n(bent.begin() + at, 4, value);
                // Either outcome is fine here, as attempt makes its own checks.
                attempt(bent);
            }
        }
        // If fewer were refused, the bent bytes would have missed the fields that matter. The
        // count was reset above, so the cuts do not add to it.
        EXPECT_GE(refused, 20);
    }
}
