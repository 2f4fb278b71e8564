/*
 * Turns timed lyrics into an animation, and holds the two dialogs that ask for what it needs.
 * TForm20 collects the files and the background and opens TForm19, which adds the font; its Build
 * loads the lyrics, takes the length of the song and hands the finished animation to the main
 * window. LyricsAnimation works in two passes: the first draws and cuts each line and finds the
 * size of the canvas, the second places the lines on it. The list of texts and the list of delays
 * both start with the title and must keep the same order.
 */
#include "animgen/lyrics_animation.h"

#include "animation/pictures.h"
#include "animation/playing.h"
#include "animgen/generator.h"
#include "animgen/text_controls.h"
#include "platform/numbers.h"
#include "ui/file_dialog.h"
#include "ui/formatted_text.h"
#include "ui/web.h"
#include "video/music_player.h"

namespace kvatmake
{
namespace
{
// Five seconds, in hundredths, for the last line when the length of the song is unknown or ends
// before that line begins.
constexpr int LastLineDelay = 500;
constexpr TSize Paper{629, 87};

TBitmap PaperIn(TColor color, TSize size = Paper)
{
    TBitmap paper(size.width, size.height);
    paper.FillColor(color);
    return paper;
}
}

// Each delay is the distance between two rounded times, so the rounding never adds up.
std::vector<int> LyricsDelays(const TLRCList& lyrics, int length)
{
    // Milliseconds to hundredths. A time that the offset pushes below zero counts as zero.
    const auto hundredths = [](double time) { return Round(std::max(time, 0.0) / 1000 * 100); };
    std::vector<int> delays;
    int shown = 0;
    for (const TLRCRcd& line : lyrics.LRCs) {
        // The delay added here belongs to the entry before this line, the title at first, so the
        // result has one entry more than there are lines. Times of 1004 and 2008 ms round to 100
        // and 201 and give the delays 100 and 101. The lines must be in order of time, or a delay
        // turns negative.
        delays.push_back(hundredths(double(line.nTm) + lyrics.nOffset) - shown);
        shown += delays.back();
    }
    // With a length of 10000 ms and a last line due at 900, the last delay is 1000 - 900 = 100.
    delays.push_back(length > 0 && hundredths(length) >= shown ? hundredths(length) - shown : LastLineDelay);
    return delays;
}

void CutBitmap(TBitmap& bmp)
{
    TRect kept;
    // Each visible pixel adds itself and its eight neighbours to the box, which gives the margin
    // of one pixel.
    for (int y = 0; y < bmp.Height(); ++y)
        for (int x = 0; x < bmp.Width(); ++x)
            if (bmp.Pixels32(y)[x].a != 0)
                kept = United(kept, {x - 1, y - 1, x + 2, y + 2});
    // The margin can lie outside the picture: a visible pixel at (0, 0) asks for column and row
    // -1, which the intersection takes away again.
    kept = kept.Empty() ? TRect{0, 0, 1, 1} : Intersection(kept, bmp.Box());
    TBitmap part = TBitmap::Raw(kept.Width(), kept.Height(), 32);
    for (int y = 0; y < part.Height(); ++y)
        std::copy_n(bmp.Pixels32(kept.top + y) + kept.left, part.Width(), part.Pixels32(y));
    bmp = std::move(part);
}

void ReDrawBmp(TBitmap& bmp, TColor BkCor)
{
    const TPixel back = PixelOf(BkCor);
    for (int y = 0; y < bmp.Height(); ++y)
        for (TPixel32& p : std::span(bmp.Pixels32(y), bmp.Width())) {
            // The colours must not be multiplied by their alpha beforehand, since that is done
            // here. Black text with alpha 128 on a white ground gives 255 * (1 - 128 / 255) = 127.
            const double a = float(p.a / 255.0);
            const auto mixed = [a](int ground, int text) {
                return uint8_t(Round(ground * (1 - a) + a * text));
            };
            p = {mixed(back.b, p.b), mixed(back.g, p.g), mixed(back.r, p.r)};
        }
    // Has to wait until the loop is done, which reads the alpha from 32-bit rows.
    bmp.SetBits(24);
}

static bool ReachesEdge(const TBitmap& bmp)
{
    const int right = bmp.Width() - 1, bottom = bmp.Height() - 1;
    // The top and bottom rows are read pixel by pixel, the others only at their two ends. The step
    // is at least 1, or a picture one pixel wide would never leave its row.
    for (int y = 0; y <= bottom; ++y)
        for (int x = 0; x <= right; x += y == 0 || y == bottom ? 1 : std::max(right, 1))
            if (bmp.Pixels32(y)[x].a != 0)
                return true;
    return false;
}

// Draws a line with all its effects, and again on larger paper if the edge cuts them off. Effects reach no
// further than MostRoom pixels beyond the text.
static TBitmap DrawnLine(const QString& line, const TTextLook& look, TColor BkCor, TSize paper = Paper,
                         int room = 60)
{
    // `room` is the margin for the next try, not for this one. The tries use the standard paper,
    // then the text with 60 pixels on each side, then with 600; for a text 700 wide that is 629,
    // 820 and 1900. In the third call `room` is 6000, above MostRoom, so the picture is taken even
    // if it touches the edge, and the recursion ends.
    constexpr int MostRoom = 600;
    TStyledText text(PaperIn(BkCor, paper));
    text.SetText(line, look);
    text.Center();
    const TSize size = text.Size();
    if (size.width <= paper.width && size.height <= paper.height)
        if (TBitmap picture = text.Alone(); room > MostRoom || !ReachesEdge(picture)) {
            CutBitmap(picture);
            return picture;
        }
    return DrawnLine(
        line, look, BkCor,
        {std::max(Paper.width, size.width + 2 * room), std::max(Paper.height, size.height + 2 * room)},
        10 * room);
}

// On a transparent ground, what the text does not paint is clear.
static TShown OnGround(const TBitmap& line, const TLyricsGround& ground)
{
    TShown picture{line, {}, ground.BkCor};
    // Flattens only the copy. The mask below still needs the alpha of `line`, and compares the
    // colours after mixing.
    ReDrawBmp(picture.Colors, ground.BkCor);
    if (!ground.BKTM)
        return picture;
    picture.Clear = TBitmap::Raw(line.Width(), line.Height(), 8);
    // Both conditions count. A faint edge pixel whose mixed colour differs from the ground stays
    // visible, and so does solid text in the ground's own colour.
    for (int y = 0; y < line.Height(); ++y)
        for (int x = 0; x < line.Width(); ++x)
            picture.Clear.Row(y)[x] =
                line.Pixels32(y)[x].a < 128 && picture.Colors.Color(x, y) == ground.BkCor;
    return picture;
}

TAnimation LyricsAnimation(const TLRCList& lyrics, int length, const TTextLook& look,
                           const TLyricsGround& ground, const TWork& work)
{
    // The title takes the first place, so that lines[i] and delays[i] belong together.
    QStringList lines{lyrics.nAr + "-" + lyrics.nTi};
    for (const TLRCRcd& line : lyrics.LRCs)
        lines << line.nWord;
    const std::vector<int> delays = LyricsDelays(lyrics, length);
    TAnimation amn;
    for (int i = 0; i < lines.size(); ++i) {
        // A blank line still needs a frame for its time. It shows a dash, as there would be
        // nothing visible to cut to.
        const TBitmap line = DrawnLine(lines[i].trimmed().isEmpty() ? "-" : lines[i], look, ground.BkCor);
        const TAmnrcd& frame = AddBehindSelected(amn, OnGround(line, ground), delays[i]);
        // The 10 extra pixels leave 5 on each side of the widest line once it is centred.
        amn.AWidth = std::max(amn.AWidth, frame.nBmp->Width() + 10);
        amn.AHeight = std::max(amn.AHeight, frame.nBmp->Height());
        if (work.OnProgress)
            work.OnProgress(int(lines.size()), i + 1);
    }
    // On a solid ground the next loop makes each frame as large as the canvas, so the room is
    // asked for beforehand. Transparent frames keep their cut size.
    if (!ground.BKTM)
        RequireRoom(amn.FrameCnt(), amn.Size());
    // Needs the final canvas size, which is known only after the longest line has been drawn.
    for (TAmnrcd& frame : amn.Frames) {
        const TPoint place = Placed(0, SizeOf(*frame.nBmp), amn.Size());
        if (ground.BKTM) {
            frame.MoveTo(place);
        } else {
            TBitmap whole = PaperIn(ground.BkCor, amn.Size());
            TCanvas(whole).Draw(place.x, place.y, *frame.nBmp);
            frame.nBmp = std::move(whole);
        }
    }
    return amn;
}

namespace
{
// The font and the effect of the lyrics, with a preview. OK builds the animation.
class TForm19 : public TDialog
{
public:
    TForm19(QWidget* parent, TForm1& main, const QString& lyricsFile, const QString& MusicFile,
            TLyricsGround ground)
        : TDialog(parent, "创建同步歌词动画 —— 设置字体"), main(main), lyricsFile(lyricsFile),
          MusicFile(MusicFile), ground(ground)
    {
        setObjectName("TForm19");
        font->AddStyleList();
        font->AddSmoothing("CheckBox1", "保持文字边缘平滑");
        const int border = 2 * (TPictureView::Margin + view->frameWidth());
        view->setMinimumSize(Paper.width + border, Paper.height + border);
        Body->addWidget(font);
        Body->addWidget(Framed("文字效果预览", view), 1);
        connect(font, &TFontGroup::Changed, this, &TForm19::RefTextEff);
        RefTextEff();
    }

    void accept() override
    {
        // If the look is refused or the work fails, the dialog stays open with its settings.
        const auto look = font->CheckedLook();
        if (!look || !Perform(main, "正在创建同步歌词动画...", [&] { Build(*look); }))
            return;
        ShowMessage(this, "同步歌词动画已经创建完成。");
        TDialog::accept();
    }

private:
    TForm1& main;
    const QString lyricsFile, MusicFile;
    const TLyricsGround ground;
    TFontGroup* const font = new TFontGroup(this, "字体及特效设置", 18);
    // Uses `ground`, which therefore has to be declared before it.
    TTextView* const view = new TTextView(this, PaperIn(ground.BkCor));

    void RefTextEff()
    {
        // While the settings give no valid look, the preview keeps the last one.
        if (const auto look = font->Look())
            view->SetText("同步歌词", *look);
        view->Text.Center();
        view->Compose();
    }

    void Build(const TTextLook& look)
    {
        const TLRCList LRClst = LoadLyricsFile(lyricsFile);
        if (LRClst.LRCs.empty())
            throw TAnimationError("未在指定的LRC文件中找到任何歌词内容！");
        TkvPlayer player;
        // A missing or unreadable song gives 0, for which LyricsDelays falls back to
        // LastLineDelay.
        const int length = player.TryOpen(MusicFile) ? player.GetLength() : 0;
        // The animation is complete before NewDocument is called, so an exception on the way
        // creates no document.
        main.NewDocument(LyricsAnimation(LRClst, length, look, ground, main.Work()));
    }
};

// Asks for the lyrics, the song and the background.
class TForm20 : public TDialog
{
public:
    explicit TForm20(TForm1& main) : TDialog(&main, "创建同步歌词动画"), main(main)
    {
        setObjectName("TForm20");
        Ok->setObjectName("BitBtn2");
        Cancel->setObjectName("BitBtn3");
        auto* const grid = new QGridLayout;
        Edit1 =
            FileRow(*grid, 0, "LRC歌词文件:", "Edit1", "BitBtn1", "浏览(&B)", {"LRC 同步歌词文件", {"lrc"}});
        Edit2 = FileRow(*grid, 1, "音乐文件(可以不指定):", "Edit2", "BitBtn4", "浏览(&M)",
                        {"音乐文件", {"mp3", "wma", "wav"}});
        ColorBox1 = Named(new TColorBox(this, true), "ColorBox1");
        // The colour matters on a transparent background too, because the soft edges of the text
        // are mixed with it.
        ColorBox1->SetSelected(clWhite);
        CheckBox1 = Check(this, "CheckBox1", "背景透明", true);
        QHBoxLayout* const background = InRow({ColorBox1, CheckBox1});
        background->addStretch();
        grid->addWidget(new QLabel("背景色:"), 2, 0);
        grid->addLayout(background, 2, 1);
        Body->addLayout(grid);
        Body->addWidget(HintPanel(), 1);
        Edit1->setFocus();
    }

    void accept() override
    {
        if (!QFileInfo(Edit1->text()).isFile()) {
            Refuse(Edit1, "请首先设置LRC同步歌词文件的位置。");
            return;
        }
        // Yes goes back to the field for the song; no carries on without a length.
        if (!QFileInfo(Edit2->text()).isFile() &&
            Confirms(
                this,
                "您没有指定音乐文件的位置，这样就无法确定歌词动画中最后一帧的显示时长，在这种情况下，第一遍播"
                "放歌词时会与音乐同步，但重复播放时，可能会不同步。\n\n您是否要设置音乐文件位置？"))
            return Edit2->setFocus();
        TForm19 dialog(this, main, Edit1->text(), Edit2->text(),
                       {ColorBox1->Selected(), CheckBox1->isChecked()});
        ShowDialog(dialog);
        TDialog::accept();
    }

private:
    TForm1& main;
    QLineEdit *Edit1, *Edit2;
    TColorBox* ColorBox1;
    QCheckBox* CheckBox1;

    QLineEdit* FileRow(QGridLayout& grid, int row, const QString& label, const QString& name,
                       const QString& button, const QString& caption, const TFileType& type)
    {
        QLineEdit* const edit = Edit(this, name);
        QPushButton* const browse = Button(this, button, caption);
        // `type` is captured by value, since the caller's object is gone by the time the button is
        // clicked. A cancelled choice leaves the field alone.
        connect(browse, &QPushButton::clicked, this, [this, edit, type] {
            if (const QString path = ChooseFile(this, "打开", {type}); !path.isEmpty())
                edit->setText(path);
        });
        grid.addWidget(new QLabel(label), row, 0);
        grid.addWidget(edit, row, 1);
        grid.addWidget(browse, row, 2);
        return edit;
    }

    QLabel* HintPanel()
    {
        QString hint =
            "<b>提示:</b><br>同步歌词文件必须是LRC格式的，您可以在一些提供LRC歌词下载的网站下载您需要<br>"
            "的LRC歌词文件。也可以使用一些LRC歌词编辑软件自己创建或编辑LRC歌词文件。";
        if (!WebHosts().isEmpty())
            hint += "<br>推荐使用<a href='/kvalbum/'>《Korvane电子相册制作》</a>中的LRC歌词编辑器。";
        QLabel* const panel = Formatted(this, "Label7", hint);
        // The text colour is fixed along with the light background, so the hint stays readable
        // under a dark theme.
        panel->setStyleSheet("#Label7 { background: #ffffe1; color: black; border: 1px solid silver; "
                             "border-radius: 6px; padding: 10px }");
        connect(panel, &QLabel::linkActivated, this,
                [this](const QString& path) { OpenWebPage(this, path); });
        return panel;
    }
};

// File > Create a lyrics animation
void LyricsAnimationClick(TForm1& main)
{
    TForm20 dialog(main);
    ShowDialog(dialog);
}

const TCommands commands{{"LyricsAnimationClick", LyricsAnimationClick}};
}
}
