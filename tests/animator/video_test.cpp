/*
 * Reads videos, songs, lyrics and clips and compares the results with known values. Rows of
 * animator.tsv name a file, the requests to make and the expected answers, which CallsOf splits.
 * The reader test replays a row in order on one reader, because an answer can depend on the
 * request before it. Other tests use videos whose pictures show their own number, so NumberOf
 * tells which frame was given. The last test walks through the video dialog, from choosing a file
 * to the finished animation.
 */
#include "animation/lyrics.h"
#include "animator_test.h"
#include "codecs/bytes.h"
#include "codecs/pictures.h"
#include "platform/files.h"
#include "support/golden.h"
#include "support/test_data.h"
#include "video/clip.h"
#include "video/music_player.h"

using namespace kvatmake;
using testing::ElementsAre;

namespace
{
// These rows answer several calls, which CheckTable does not know.
struct TRow
{
    std::string name;
    QString path;
    QStringList ask, answers;
};
// The first argument is the file, behind nine characters that are cut off. The requests follow
// "ask=", divided by semicolons; empty ones are dropped, so a row without requests just opens its
// file.
std::vector<TRow> CallsOf(const QString& operation)
{
    std::vector<TRow> rows;
    for (const TTableRow& row :
         ClaimRows("animator.tsv", [&](const QString& name) { return name == operation; }))
        rows.push_back(
            {row.Case.toStdString(), TestData("animator/" + row.Arguments.section(' ', 0, 0).mid(9)),
             row.Arguments.section("ask=", 1).split(';', Qt::SkipEmptyParts), row.Expect.split(" | ")});
    return rows;
}

// The frame comes by value because it is reduced to 24 bits for the fingerprint of its colours.
// Alpha has to be gathered before that step, which discards it.
void ExpectFrame(TBitmap frame, const QString& expected)
{
    TBitmap alpha(frame.Width(), frame.Height(), 8);
    ASSERT_EQ(frame.Bits(), expected.contains("alpha=") ? 32 : 24);
    for (int y = 0; frame.Bits() == 32 && y < frame.Height(); ++y)
        for (int x = 0; x < frame.Width(); ++x)
            alpha.Row(y)[x] = frame.Pixels32(y)[x].a;
    frame.SetBits(24);
    for (const QString& word : expected.split(' ')) {
        const QString key = word.section('=', 0, 0), value = word.section('=', 1);
        if (key == "data" || key == "alpha") {
            EXPECT_EQ(Fingerprint(key == "data" ? frame : alpha), value) << qPrintable(key);
        }
        // Four points are compared, each 2 pixels in from the edges: top left, top right, bottom
        // left, bottom right. A difference of 3 in a channel still passes.
        for (int i = 0; key == "near" && i < 4; ++i) {
            ASSERT_EQ(Fingerprint(frame).section(':', 0, 0), value.section(':', 0, 0));
            const TPixel want = PixelOf(TScene::ColorFrom(value.section(':', 1).section(',', i, i)));
            const TPixel is = frame.Pixel(i % 2 ? frame.Width() - 3 : 2, i / 2 ? frame.Height() - 3 : 2);
            EXPECT_LE(std::max({abs(is.r - want.r), abs(is.g - want.g), abs(is.b - want.b)}), 3);
        }
    }
}

// The test videos have 100 frames of 64 x 32 at 25 a second. The upper half shows the frame's number as eight
// stripes, the lowest bit at the left; the lower half is grey.
int NumberOf(const TBitmap& frame)
{
    int number = 0;
    for (int bit = 0; bit < 8; ++bit)
        number |= (frame.Pixel((2 * bit + 1) * frame.Width() / 16, frame.Height() / 4).g > 190) << bit;
    return number;
}

// Overwrites four bytes in place, so the file keeps its length and differs in one number.
QByteArray Patched(const QString& name, int at, int value)
{
    QFile file(TestData("animator/" + name));
    file.open(QIODevice::ReadOnly);
    QByteArray number;
    PutNumbers<qint32>(number, {value});
    return file.readAll().replace(at, 4, number);
}
}

TEST(VideoReader, GivesTheKnownFrames)
{
    for (TRow row : CallsOf("TkvVideoReader")) {
        TkvVideoReader reader;
        const QString opened = reader.OpenFile(row.path)
                                   ? QString("result=true fTimeLength=%1 fFrameCount=%2")
                                         .arg(reader.Video().TimeLength)
                                         .arg(reader.Video().FrameCount)
                                   : "result=false";
        EXPECT_EQ(opened, row.answers.takeFirst()) << row.name;
        for (const QString& ask : row.ask) {
            SCOPED_TRACE(row.name + " " + ask.toStdString());
            if (ask == "hold") {
                // Switches a mode and gives no frame, so it takes no answer from the row. Taking
                // one would shift the comparisons after it.
                reader.SetCanNotLoop(true);
                continue;
            }
            TBitmap frame;
            const QString expected = row.answers.takeFirst();
            // "#7" asks for a frame by its number, a plain number for the frame at that time.
            EXPECT_EQ(ask[0] == '#' ? reader.GetFrameID(ask.mid(1).toInt(), frame)
                                    : reader.GetFrameByTime(ask.toInt(), frame),
                      expected.startsWith("result=true"));
            ExpectFrame(frame, expected);
        }
    }
}

TEST(VideoReader, FindsTheExactFrameAfterAnyJump)
{
    for (const char* kind : {"mp4", "mkv", "flv", "mts", "mpg", "avi", "wmv"}) {
        SCOPED_TRACE(kind);
        TkvVideoReader reader;
        ASSERT_TRUE(reader.OpenFile(TestData(QString("video/count.") + kind)));
        EXPECT_NEAR(reader.Video().TimeLength, 4000, 100);
        TBitmap frame;
        for (int i = 0; i < 100; ++i) {
            // 67 and 100 have no common factor, so the loop visits each frame once, in jumps both
            // ways. The time is the first or the last millisecond of the frame: i = 1 gives frame
            // 67 at 67 * 40 + 39 = 2719.
            const int number = i * 67 % 100, time = number * 40 + i % 2 * 39;
            reader.GetFrameByTime(time, frame);
            ASSERT_EQ(NumberOf(frame), number) << time;
        }
        ASSERT_TRUE(reader.GetFrameID(7, frame));
        EXPECT_EQ(NumberOf(frame), 7);
        // 290 still lies in frame 7, which lasts from 280 to 319. The result is false because this
        // frame was the last one given.
        EXPECT_FALSE(reader.GetFrameByTime(290, frame));
        // Past the end the time starts over: the length plus 90 means 90, in frame 2 (80 to 119).
        // After SetCanNotLoop(true) a late time gives the last frame instead.
        reader.GetFrameByTime(reader.Video().TimeLength + 90, frame);
        EXPECT_EQ(NumberOf(frame), 2);
        reader.SetCanNotLoop(true);
        reader.GetFrameByTime(9000, frame);
        EXPECT_EQ(NumberOf(frame), 99);
    }
}

TEST(VideoReader, RefusesWhatIsDamagedOrPointsElsewhere)
{
    const QTemporaryDir folder;
    // The playlist below names this file. As it is a real video in the same folder, the refusal
    // cannot come from a missing file.
    QFile::copy(TestData("video/count.mts"), folder.filePath("secret.ts"));
    const std::pair<QString, QByteArray> files[] = {
        {"playlist.avi", "ffconcat version 1.0\nfile secret.ts\n"},
        {"no-rate.kvv", Patched("plain-256.kvv", 12, 0)},
        {"wide.kvrtv", Patched("slides.kvrtv", 6, 16385)},
        {"negative.kvrtv", Patched("slides.kvrtv", 14, -1)},
        {"many.kvrtv", Patched("slides.kvrtv", 22, 4)},
        {"outside.kvrtv", Patched("slides.kvrtv", 30, 1 << 30)},
        {"standing.kvrtv", Patched("scroll-left.kvrtv", 16, 0)},
        {"short.kvrtv", Patched("scroll-left.kvrtv", 24, 1 << 30)},
    };
    for (const auto& [name, bytes] : files) {
        ASSERT_TRUE(ReplaceFile(folder.filePath(name), bytes));
        EXPECT_FALSE(TkvVideoReader().OpenFile(folder.filePath(name))) << qPrintable(name);
    }
}

TEST(VideoReader, SurvivesAWrongTimeStamp)
{
    TkvVideoReader reader;
    TBitmap frame;
    ASSERT_TRUE(reader.OpenFile(TestData("damaged/stamp.mpg")) && reader.GetFrameID(0, frame));
    EXPECT_EQ(frame.Box(), (TRect{0, 0, 64, 32}));
}

TEST(VideoReader, LimitsTheSizeOfFrames)
{
    const QTemporaryDir folder;
    ReplaceFile(folder.filePath("wide.gif"), WriteGif({5000, 20, clWhite, 0, {{TBitmap(1, 1, 8)}}}));
    TkvVideoReader reader;
    TBitmap frame;
    ASSERT_TRUE(reader.OpenFile(folder.filePath("wide.gif")) && reader.GetFrameByTime(0, frame));
    // The width is brought down to 4096 and the height follows: 20 * 4096 / 5000 = 16.4, hence 16.
    EXPECT_EQ(frame.Box(), (TRect{0, 0, 4096, 16}));
    EXPECT_FALSE(reader.GetFrameByTime(5000, frame));
}

TEST(MusicPlayer, MeasuresSongs)
{
    TkvPlayer player;
    // The MP3 file has a varying bit rate and no table of contents.
    for (const auto& [name, length] : {std::pair{"song.mp3", 3000}, {"song.wma", 3000}, {"song.wav", 3000}}) {
        EXPECT_TRUE(player.TryOpen(TestData("video/") + name));
        EXPECT_NEAR(player.GetLength(), length, 100) << name;
    }
    // The failed call must also forget the song opened before it, so the length falls to 0.
    EXPECT_FALSE(player.TryOpen(TestData("video/count.mp4")));
    EXPECT_EQ(player.GetLength(), 0);
}

TEST(Lyrics, GivesTheKnownLines)
{
    for (const TRow& row : CallsOf("LoadLyricsFile")) {
        const TLRCList list = LoadLyricsFile(row.path);
        QStringList found{QString("Count=%1").arg(list.LRCs.size())};
        const std::pair<const char*, QString> tags[] = {
            {" nAr=", list.nAr},
            {" nOffset=", list.nOffset ? QString::number(list.nOffset) : ""},
            {" nTi=", list.nTi}};
        // Tags without text and an offset of 0 are left out, as the expected rows do not list
        // them.
        for (const auto& [name, value] : tags)
            found[0] += value.isEmpty() ? QString() : name + value;
        for (const TLRCRcd& line : list.LRCs)
            found << QString("nTm=%1 nWord=%2").arg(line.nTm).arg(line.nWord);
        EXPECT_EQ(found.join('|').toStdString(), row.answers.join('|').replace("%20", " ").toStdString());
    }
}

TEST(VideoClip, IsCutUpright)
{
    // The files are named by their angle counter-clockwise.
    for (const int angle : {90, 180, 270}) {
        TClipSource source;
        ASSERT_TRUE(source.Open(TestData(QString("video/turned%1.mp4").arg(angle))));
        const TAnimation amn = source.Cut({40, 100, 5, angle == 180 ? TSize{64, 32} : TSize{32, 64}});
        ASSERT_EQ(amn.FrameCnt(), 1);
        // The cut picture is upright, while the stripes run as the file stores them, so it is
        // turned back before they are read. The cut starts at 40, the first millisecond of frame
        // 1.
        EXPECT_EQ(NumberOf(amn.Frames[0].nBmp->Turned(angle / 90)), 1) << angle;
    }
}

TEST(VideoClip, ShowsPixelsInTheirShape)
{
    TClipSource source;
    ASSERT_TRUE(
        source.Open(TestData("video/turned90-wide.mp4"))); // its pixels are four times as wide as high
    EXPECT_EQ(SizeOf(source.VideoBmp), (TSize{32, 64}));
    // After the quarter turn the long side of each pixel points down, so it is the height that
    // grows: 64 * 4 = 256.
    EXPECT_EQ(source.Shape(), (TSize{32, 256}));
}

using VideoDialog = AnimatorTest;

TEST_F(VideoDialog, ChecksTheMarksAndCuts)
{
    const TUser user = [&](QDialog& dialog) {
        const auto click = [&](const char* name) { Control<QPushButton>(dialog, name).click(); };
        const auto cut = [&](const char* start, const char* end) {
            Control<QLineEdit>(dialog, "SpinEdit1").setText(start);
            Control<QLineEdit>(dialog, "SpinEdit2").setText(end);
            click("Button6");
        };
        // No video is open yet, so this brings the first message. The two clicks on Button1 then
        // use up the chosen files in order: the song, which is refused, and the video.
        click("Button6");
        click("Button1");
        click("Button1");
        EXPECT_EQ(Control<TSpinEdit>(dialog, "SpinEdit5").Value(), 160);
        click("SpeedButton2");
        EXPECT_EQ(Control<QLineEdit>(dialog, "SpinEdit2").text(), "4");
        Control<QSlider>(dialog, "TB").setValue(1505);
        EXPECT_EQ(Control<QLabel>(dialog, "StaticText1").text(), "00:01.505");
        Control<QAction>(dialog, "N4").trigger();
        // Equal marks are refused like reversed ones, and 4.1 lies beyond the end of the video at
        // 4 seconds.
        cut("1", "1");
        cut("1", "4.1");
        Control<TSpinEdit>(dialog, "SpinEdit3").SetValue(3);
        cut("1", "3");
        return dialog.result();
    };
    Click("ToolButton30Click", {user, Choose(TestData("video/song.wav")), Choose(TestData("video/count.mp4")),
                                Choose(Path("shot.bmp"))});
    EXPECT_THAT(messages, ElementsAre("请首先选择要截取片段的视频文件。", "不支持的视频文件，无法截取片段！",
                                      "结束点不能小于开始点！", "开始点和结束点都不能大于原始视频长度！"));
    // The slider stood at 1505, and 1505 / 40 = 37.6 falls in frame 37.
    EXPECT_EQ(NumberOf(LoadPicture(Path("shot.bmp")).value()), 37);
    ASSERT_EQ(main.Documents().size(), 1);
    EXPECT_THAT(DelaysOf(Amn()), ElementsAre(33, 33, 33, 33, 33, 33));
    std::vector<int> numbers;
    for (const TAmnrcd& frame : Amn().Frames)
        numbers.push_back(NumberOf(*frame.nBmp));
    // Three frames a second from 1000 up to 3000 fall at 1000, 1333, 1666, 2000, 2333 and 2666.
    // Divided by 40 and cut to whole numbers, these are the frames listed.
    EXPECT_THAT(numbers, ElementsAre(25, 33, 41, 50, 58, 66));
}
