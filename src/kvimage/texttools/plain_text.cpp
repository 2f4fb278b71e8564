/*
 * Runs the dialog for a text layer in one font. Fill loads the controls from the layer, and Read
 * writes them back into a font and a graphic record, returning a message when the text is refused.
 * ShowArrangement shows just the controls that the chosen arrangement uses. Free letters take a
 * longer path: DrawLetters opens the drawing sheet on the picture without this layer, and the
 * result is kept in `placed`, counted from `sheet`, until Read puts it into the record.
 */
#include "docwindow/document_window.h"
#include "model/places.h"
#include "shell/main_window.h"
#include "texttools/text_dialog.h"

#include <QPlainTextEdit>
#include <QScopedValueRollback>
#include <QTextBlock>

namespace kvimage
{
namespace
{
// The order is that of the first entries in the Start list, so an index there picks the value
// here. The entry after them, index 3, stands for an angle typed by the user.
constexpr int Starts[] = {TWrapAround::OnTop, TWrapAround::AtBottom, TWrapAround::FullCircle};
constexpr int StartAtAngle = std::size(Starts);

// Text in one font, in one of eight arrangements.
class TForm7 : public TTextDialog
{
public:
    TForm7(TTextDraft draft, const QString& width)
        : TTextDialog(&draft.Document.Main, draft.IsNew ? "创建文字层" : "文字层属性", draft, width)
    {
        setObjectName("TForm7");
        Widths->setObjectName("ComboBox4");
        Edit1 = Named(new QPlainTextEdit(TextOf(Draft.Layer().nFont.nText), this), "Edit1");
        // Tab then moves on to the next control instead of entering a tab character.
        Edit1->setTabChangesFocus(true);
        Edit1->selectAll();
        AddEditor(Edit1);
        AddArrangements();
        SpinEdit5 = Spin(this, "SpinEdit5", -360, 360, 0);
        CheckBox2 = Check(this, "CheckBox2", "背景透明", true);
        AddEffects(false);
        AddRow({Caption("边线:"), ComboBox2, Caption("线宽:"), SpinEdit4, Caption("填充:"), ComboBox3,
                CheckBox2});
        AddRow({Caption("图层旋转:"), SpinEdit5, Caption("平滑:"), Cb4, Caption("特效:"), ComboBox1});
        // Load before the signals are connected: selecting the free arrangement would otherwise
        // open the drawing sheet at once. For the same reason ShowArrangement has to be called by
        // hand.
        Fill(Draft.Layer());
        ShowArrangement();

        // The signal also comes at each letter that is being composed.
        connect(Edit1, &QPlainTextEdit::textChanged, this, [this, last = Edit1->toPlainText()]() mutable {
            if (const QString text = Edit1->toPlainText(); std::exchange(last, text) != text)
                Changed();
        });
        connect(Start, &QComboBox::currentIndexChanged, this, [this] { ShowArrangement(); });
        connect(Cb3, &QComboBox::currentIndexChanged, this, [this] {
            ShowArrangement();
            if (Cb3->currentIndex() == tsFree)
                DrawLetters();
        });
        PreviewChanges();
        Edit1->setFocus();
    }

    void Run()
    {
        // Whichever way the dialog closes, the draft is finished once, by Commit or by Cancel.
        const bool ok = ShowDialog(*this) == QDialog::Accepted;
        hide();
        if (ok)
            Draft.Commit("添加文字层");
        else
            Draft.Cancel();
    }

private:
    void AddArrangements()
    {
        // The index is stored as the style number, so the entries must keep the order of the ts
        // constants.
        Cb3 = List(this, "Cb3",
                   {"横向排列(支持多行文本,不支持旋转)", "按指定角度旋转的文本行(不支持多行文本)",
                    "只有文字按指定角度旋转(支持多行文本)", "所有文字围绕成一个圆形(不支持多行文本)",
                    "环绕字(不支持多行文本)", "通过鼠标自由绘制", "竖向排列(支持多行文本,不支持旋转)",
                    "3D文字(暂不支持多行文本)"});
        AddRow({Caption("排列方式:"), Cb3});
        auto* const row = new QHBoxLayout;
        const auto add = [&]<class T>(const QString& caption, T* control, QList<int> styles) {
            // The caption gets an entry of its own, so that it is shown and hidden together with
            // its control.
            if (!caption.isEmpty())
                only.emplace_back(Caption(caption), styles);
            only.emplace_back(control, styles);
            return control;
        };
        add("角度:", SpinEdit1, {tsTurnedLine, tsTurnedLetters, tsCircle});
        Radius = add("半径:", Spin(this, "Radius", 10, 5000, 150), {tsWrapAround});
        add("字间距:", SpinEdit2, {tsLines, tsColumns, tsCircle, tsWrapAround});
        add("行间距:", SpinEdit3, {tsLines, tsColumns});
        add("行宽:", Widths, {tsLines, tsColumns, tsTurnedLetters});
        Start =
            add("起点:", List(this, "Start", {"上方居中", "下方居中", "整圆", "指定角度"}), {tsWrapAround});
        StartAngle = add("", Spin(this, "StartAngle", 0, 359, 0), {tsWrapAround});
        Inside = add("", Check(this, "Inside", "从内侧阅读"), {tsWrapAround});
        QPushButton* const draw = add("", Button(this, "Draw", "绘制..."), {tsFree});
        connect(draw, &QPushButton::clicked, this, [this] { DrawLetters(); });
        ZV = add("厚度:", Spin(this, "ZV", 0, 200, 30), {ts3D});
        Rx = add("X:", Spin(this, "Rx", -360, 360, 15), {ts3D});
        Ry = add("Y:", Spin(this, "Ry", -360, 360, -25), {ts3D});
        Rz = add("Z:", Spin(this, "Rz", -360, 360, 0), {ts3D});
        UseTex = add("", Check(this, "UseTex", "金属纹理"), {ts3D});
        UseLight = add("", Check(this, "UseLight", "光照", true), {ts3D});
        for (const auto& [control, styles] : only)
            row->addWidget(control);
        row->addStretch();
        Grid->addLayout(row, Grid->rowCount(), 1, 1, Columns - 1);
    }

    void ShowArrangement()
    {
        // Hide the old controls first, or the dialog would grow to hold both sets.
        for (const bool shown : {false, true})
            for (const auto& [control, styles] : only)
                if (styles.contains(Cb3->currentIndex()) == shown)
                    control->setVisible(shown);
        // The angle counts only when the start is given as one; for the fixed starts it stays
        // visible but disabled.
        StartAngle->setEnabled(Start->currentIndex() == StartAtAngle);
    }

    void Fill(const TqzLayer& layer)
    {
        const TkvFont& font = layer.nFont;
        const TqzGraphic& graphic = layer.nGraphic;
        // A style number outside the known range is shown as the first arrangement, since it also
        // serves as the list index.
        const int style = font.nStyle >= tsLines && font.nStyle <= ts3D ? font.nStyle : 0;
        anchor = {layer.lx, layer.ly};
        Cb3->setCurrentIndex(style);
        // The remainder brings a stored angle into the range of the control: 450 becomes 90, and
        // -450 becomes -90.
        SpinEdit5->SetValue(LayerAngle(font) % 360);
        const auto [letter, line] = SpacingOf(font, graphic);
        SetStored(SpinEdit2, letter);
        SetStored(SpinEdit3, line);
        if (HasAngle(style))
            SpinEdit1->SetValue(StyleAngle(font) % 360);
        if (style == tsWrapAround) {
            const auto [start, radius, inside] = WrapAroundOf(font);
            // A radius of 0 marks the full circle, whatever start is stored; the radius control
            // then keeps its initial 150.
            const int choice = radius == 0 ? TWrapAround::FullCircle : start;
            // A start that is not in Starts gives the end position, 3, which is just the entry for
            // a typed angle.
            Start->setCurrentIndex(int(std::ranges::find(Starts, choice) - Starts));
            if (start >= 0)
                SetStored(StartAngle, start);
            if (radius != 0)
                SetStored(Radius, radius);
            Inside->setChecked(inside);
        }
        if (style == tsFree) {
            // The stored letters are counted from the layer's place, so that place becomes their
            // origin.
            sheet = anchor;
            for (int i = 0; i < std::min(int(FreeLetterBoxes(font).size()), MaxFreeLetters); ++i)
                placed.push_back(FreeLetter(font, i));
        }
        if (style == ts3D) {
            const Ttxt3DSet set = txt3DSetOf(graphic);
            SetStored(ZV, set.ZV);
            SetStored(Rx, set.Rx);
            SetStored(Ry, set.Ry);
            SetStored(Rz, set.Rz);
            UseTex->setChecked(set.UseTex);
            UseLight->setChecked(set.UseLight);
        }
        const TTextEdge edge = EdgeOf(font, graphic);
        ShowEdge(edge);
        CheckBox2->setChecked(!edge.opaque);
    }

    static bool HasAngle(int style) { return style >= tsTurnedLine && style <= tsCircle; }

    TWrapAround Around() const
    {
        const int start = Start->currentIndex();
        return {start == StartAtAngle ? Stored(StartAngle) : Starts[start], Stored(Radius),
                Inside->isChecked()};
    }

    void ReadText(TkvFont& font)
    {
        const QString typed = Edit1->toPlainText().replace("\n", "\r\n");
        SetText(font.nText, typed);
        QString kept = TextOf(font.nText);
        // A difference in length shows that the record could not hold all of the text; otherwise
        // there is nothing more to do.
        if (kept.size() == typed.size())
            return;
        // The cut may fall inside a line break: "ab\r\ncd" cut after three characters ends in a
        // lone return, which is dropped to leave "ab".
        if (kept.endsWith('\r'))
            kept.chop(1);
        SetText(font.nText, kept);
        // Replacing the text would break off a letter that is still being composed, so then only
        // the record is shortened and the editor is left as it is.
        if (Edit1->textCursor().block().layout()->preeditAreaText().isEmpty()) {
            Edit1->setPlainText(kept);
            // Setting the text puts the cursor at the start, while the user was typing.
            Edit1->moveCursor(QTextCursor::End);
        }
    }

    QString Read(TkvFont& font, TqzGraphic& graphic) override
    {
        // The text goes in first, because the free letters at the end are measured from it. An
        // empty result means success. A refusal comes after most fields are written, so the caller
        // must not use the records then.
        ReadText(font);
        SetText(font.FontName, Font.Name);
        font.FontSize = Font.Size;
        font.FontStyle = Font.Style;
        font.FontColor = Font.Color;
        font.nStyle = int16_t(Cb3->currentIndex());
        font.nOptimize = uint8_t(Cb4->currentIndex());
        font.nMaxWidth = LineWidth();
        SetLayerAngle(font, SpinEdit5->Value());
        // The arrangements share fields of the record, so clear the settings of the others first.
        SetWrapAround(font, font.nStyle == tsWrapAround ? Around() : TWrapAround());
        // For text around a circle this call would overwrite the settings just stored. The other
        // arrangements need it even without an angle, to clear an old one.
        if (font.nStyle != tsWrapAround)
            SetStyleAngle(font, HasAngle(font.nStyle) ? SpinEdit1->Value() : 0);
        SetSpacing(font, graphic, {Stored(SpinEdit2), Stored(SpinEdit3)});
        TTextEdge edge = Edge();
        edge.opaque = !CheckBox2->isChecked();
        SetEdge(font, graphic, edge);
        if (font.nStyle == ts3D)
            Settxt3DSet(graphic, {Stored(ZV), Stored(Rx), Stored(Ry), Stored(Rz), UseTex->isChecked(),
                                  UseLight->isChecked()});

        if (font.nStyle == tsFree) {
            if (TextOf(font.nText).size() >= FreeLettersAt || FreeLetterBoxes(font).size() > MaxFreeLetters)
                return "自由绘制的文字不能超过100个！";
            // Letters that were never laid start at the layer's old place, given relative to the
            // origin: with the anchor at (50, 40) and the sheet at (0, 0) the line begins at (50,
            // 40), and with both equal at (0, 0).
            PlaceFreeLetters(font, placed, {anchor.x - sheet.x, anchor.y - sheet.y});
        }
        return {};
    }

    std::optional<TPoint> Place() const override
    {
        // Free letters carry their own offsets, so the layer sits at their origin. Changing from
        // them to another arrangement puts the text where the first letter was.
        if (Cb3->currentIndex() == tsFree)
            return sheet;
        return placed.empty() ? anchor : InPicture()[0].place;
    }

    std::vector<TFreeLetter> InPicture() const
    {
        std::vector<TFreeLetter> letters = placed;
        // The sum is made in 64 bits because two large places could overflow an int; HeldPlace
        // turns it back into a coordinate.
        for (auto& [place, angle] : letters)
            place = {HeldPlace(qint64(place.x) + sheet.x), HeldPlace(qint64(place.y) + sheet.y)};
        return letters;
    }

    void DrawLetters()
    {
        // Works on copies, so a refused text leaves the dialog's own record as it was. The graphic
        // is needed only to call Read.
        TkvFont font = Record;
        TqzGraphic graphic{};
        if (const QString refusal = Read(font, graphic); !refusal.isEmpty()) {
            ShowMessage(this, refusal, QMessageBox::Warning);
            return;
        }
        TqzImageVcl& img = *Draft.Document.qzImg;
        TBitmap picture;
        {
            // The picture must not contain the text being laid. The layer is hidden while the
            // image is put together and copied, and the end of this block shows it again.
            const QScopedValueRollback hidden(Draft.Layer().nShow, false);
            img.UpdateShowBmp();
            picture = img.ShowBmp;
        }
        // Must follow the block above: only now is the layer visible again, and ShowBmp still
        // lacks it.
        img.UpdateShowBmp();
        std::vector<TFreeLetter> letters = InPicture();
        if (DrawFreeLetters(this, picture, font, letters)) {
            placed = std::move(letters);
            // The sheet returns places in picture coordinates, so their origin is now the
            // picture's corner. Changing only one of the two would shift all the letters.
            sheet = {};
        }
        // Also reached after a cancel, because the arrangement itself may have changed just
        // before.
        Changed();
    }

    QPlainTextEdit* Edit1;
    QComboBox *Cb3, *Start;
    TSpinEdit *SpinEdit5, *Radius, *StartAngle, *ZV, *Rx, *Ry, *Rz;
    QCheckBox *CheckBox2, *Inside, *UseTex, *UseLight;
    std::vector<std::pair<QWidget*, QList<int>>> only; // controls, and the styles that have them
    TPoint anchor;                                     // the layer's place at the start
    TPoint sheet;                                      // the origin of the free letters, in the picture
    std::vector<TFreeLetter> placed;                   // the free letters, counted from `sheet`
};
}

void RunPlainTextDialog(TTextDraft draft, const QString& width)
{
    TForm7(std::move(draft), width).Run();
}
}
