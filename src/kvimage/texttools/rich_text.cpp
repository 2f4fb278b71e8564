/*
 * Edits a layer's text whose letters may differ in font, in a dialog that stays open beside the
 * document and updates the layer as the user types. The constructor turns the layer's record into
 * the rich form, fills the editor and controls from it, then takes hold of the document. Changes
 * start the base class's timer, and Preview reads the editor back into a record through Read and
 * ReadText. FollowCaret carries the shared Font from the text to the controls, FontChosen from the
 * controls to the text. Hold and eventFilter keep the main window still until done commits or
 * cancels the draft.
 */
#include "docwindow/document_window.h"
#include "platform/fonts.h"
#include "shell/main_window.h"
#include "shell/navigator.h"
#include "shell/requests.h"
#include "texttools/text_dialog.h"
#include "ui/composing.h"
#include "ui/picture_view.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QMenu>
#include <QMimeData>
#include <QMouseEvent>
#include <QTextBlock>
#include <QTextEdit>

namespace kvimage
{
namespace
{
constexpr int MaxUnits = 2000;
// The editor shows a stand-in for a missing font and no huge letters, so it keeps the true values apart.
constexpr int NameProperty = QTextFormat::UserProperty, SizeProperty = NameProperty + 1;

// A template, because the record's own font and the entries of its Fnts carry the same four fields
// in different types.
template <class T> TFont FontIn(const T& slot)
{
    return {TextOf(slot.FontName), slot.FontSize, slot.FontStyle, slot.FontColor};
}

template <class T> void Store(T& slot, const TFont& font)
{
    SetText(slot.FontName, font.Name);
    slot.FontSize = font.Size;
    slot.FontStyle = font.Style;
    slot.FontColor = font.Color;
}

bool Same(const TFont& a, const TFont& b)
{
    return a.Name == b.Name && a.Size == b.Size && a.Style == b.Style && a.Color == b.Color;
}

// An object counts as within itself, and a null object is within nothing.
bool IsWithin(const QObject* object, const QObject* ancestor)
{
    while (object && object != ancestor)
        object = object->parent();
    return object;
}

// What is typed or pasted over a selection takes its font. Qt takes that of the letter before the cursor, and
// none when an input method writes.
class TFontKeeper : public QTextEdit
{
public:
    using QTextEdit::QTextEdit;

protected:
    // In an empty text or line Qt forgets the font at keys such as Home and Enter.
    void keyPressEvent(QKeyEvent* event) override
    {
        // The format is saved before the key acts, and set again if the key left the text empty or
        // the cursor without the true size. Printable keys first move the cursor to the end of the
        // selection, so that the new letter takes the font of the last letter it replaces.
        const QTextCharFormat format = currentCharFormat();
        if (!event->text().isEmpty() && event->text()[0].isPrint())
            GoToEnd();
        QTextEdit::keyPressEvent(event);
        if (document()->isEmpty() || !currentCharFormat().hasProperty(SizeProperty))
            setCurrentCharFormat(format);
    }
    void inputMethodEvent(QInputMethodEvent* event) override
    {
        // An event with neither unfinished nor finished text must leave the selection alone.
        if (!(event->preeditString() + event->commitString()).isEmpty())
            RemoveSelected();
        QTextEdit::inputMethodEvent(event);
    }
    void insertFromMimeData(const QMimeData* source) override
    {
        // This copy of the cursor works on the same document, so its edit block joins the removal
        // and the insertion. One undo then brings back the replaced text.
        QTextCursor step = textCursor(); // one for undo
        step.beginEditBlock();
        if (!source->text().isEmpty())
            RemoveSelected();
        QTextEdit::insertFromMimeData(source);
        step.endEditBlock();
    }

private:
    void RemoveSelected()
    {
        if (!textCursor().hasSelection())
            return;
        // The format must be read before the removal, while the last selected letter still exists,
        // and set again afterwards, because removing the text moves the cursor behind some other
        // letter.
        GoToEnd();
        const QTextCharFormat format = currentCharFormat();
        textCursor().removeSelectedText();
        setCurrentCharFormat(format);
    }
    void GoToEnd() // of the selection, which stays
    {
        // Qt takes the format of the letter before the cursor's position. For a selection made
        // backwards that letter lies outside it, so the anchor goes to the start and the position
        // to the end. Without a selection both are equal and nothing moves.
        QTextCursor cursor = textCursor();
        const int end = cursor.selectionEnd();
        cursor.setPosition(cursor.selectionStart());
        cursor.setPosition(end, QTextCursor::KeepAnchor);
        setTextCursor(cursor);
    }
};

// Text in several fonts. The document stays in reach, for dragging the text and zooming.
class TFormAddText : public TTextDialog
{
public:
    // The parent is the document: as a child of the main window the dialog would lose keys to that.
    TFormAddText(TTextDraft draft, const QString& width)
        : TTextDialog(&draft.Document, draft.IsNew ? "添加文字" : "编辑文字", draft, width),
          main(Draft.Document.Main), oldToolID(main.ToolCode())
    {
        setObjectName("TFormAddText");
        // The dialog is made with new and shown without waiting for it, so it has to free itself
        // when closed.
        setAttribute(Qt::WA_DeleteOnClose);
        Widths->setObjectName("ComboBox5");
        // Record is replaced as well, because the base class starts from it whenever it reads the
        // controls.
        const TkvFont& font = Record = AsRich(Draft.Layer());
        RichEdit1 = Named(new TFontKeeper(this), "RichEdit1");
        RichEdit1->setAcceptRichText(false);
        RichEdit1->setTabChangesFocus(true);
        AddEditor(RichEdit1);
        ComboBox4 = List(this, "ComboBox4", {"左", "中", "右"}, std::clamp(font.LineAlign, 0, 2));
        SpeedButton6 = Check(this, "SpeedButton6", "竖向排列", font.nStyle == tsColumns);
        // Columns and turning can go together: a column text counts as turned when its layer angle
        // is not a multiple of 360, while a turned line counts as such at any angle.
        SpeedButton7 =
            Check(this, "SpeedButton7", "按角度旋转",
                  font.nStyle == tsTurnedLine || (font.nStyle == tsColumns && LayerAngle(font) % 360 != 0));
        AddEffects(true);
        AddRow({Caption("对齐:"), ComboBox4, Caption("平滑:"), Cb4, Caption("特效:"), ComboBox1});
        AddRow({Caption("字间距:"), SpinEdit2, Caption("行间距:"), SpinEdit3, Caption("行宽:"), Widths});
        AddRow({Caption("边线:"), ComboBox2, Caption("线宽:"), SpinEdit4, Caption("填充:"), ComboBox3});
        QHBoxLayout* const turning = InRow({SpeedButton6, SpeedButton7, SpinEdit1});
        turning->addStretch();
        Grid->addLayout(turning, Grid->rowCount(), 1, 1, Columns - 1);
        // Filling comes before the connections below and before PreviewChanges, so that it does
        // not count as a change by the user.
        Fill(font);

        connect(SpeedButton7, &QCheckBox::toggled, this, [this](bool on) {
            SpinEdit1->setEnabled(on);
            if (!on)
                SpinEdit1->SetValue(0);
        });
        connect(RichEdit1, &QTextEdit::textChanged, this, [this] { Changed(); });
        connect(RichEdit1, &QTextEdit::cursorPositionChanged, this, [this] { FollowCaret(); });
        // After the choice of a font the user goes on typing.
        for (const QComboBox* list : {Cb1, CB2})
            connect(list->view(), &QAbstractItemView::pressed, RichEdit1, qOverload<>(&QWidget::setFocus));
        PreviewChanges();
        RichEdit1->setFocus();
        Hold(true);
    }

    void done(int result) override
    {
        // Refusing holds a value just as long as the dialog holds the document, so a second call
        // finds it empty and cannot commit or cancel the draft twice. The document is released
        // before the draft is settled.
        const bool open = refusing.has_value();
        EndComposing(*this);
        TTextDialog::done(result);
        if (!open)
            return;
        Hold(false);
        if (result == Accepted)
            Draft.Commit("添加文字");
        else
            Draft.Cancel();
    }

private:
    static TkvFont AsRich(const TqzLayer& layer)
    {
        // Gives the record in the rich form; one already rich is returned as it is. Spacing, edge
        // and angles are read while the record is still in its old form and written back after
        // nUseRTF is set.
        TkvFont font = layer.nFont;
        if (font.nUseRTF)
            return font;
        TqzGraphic graphic = layer.nGraphic;
        const bool line = font.nStyle == tsTurnedLine;
        const TTextSpacing spacing = SpacingOf(font, graphic);
        const TTextEdge edge = EdgeOf(font, graphic);
        // A turned line adds its style angle to the layer's angle: 300 and 100 give 400 % 360 =
        // 40. For other styles just the layer's angle counts.
        const int angle = ((line ? StyleAngle(font) % 360 : 0) + LayerAngle(font) % 360) % 360;
        SetLayerAngle(font, 0);
        font.nUseRTF = true;
        // Font number 0 stands for the record's own font, so the whole text starts out in that
        // one.
        std::ranges::fill(font.nTextFontID, 0);
        SetSpacing(font, graphic, spacing);
        SetEdge(font, graphic, edge);
        SetLayerAngle(font, angle);
        // A turned line has no line breaks or width limit, so "a", CR, LF, "b" becomes "a b" and
        // the width 0.
        if (line) {
            font.nMaxWidth = 0;
            SetText(font.nText, TextOf(font.nText).remove('\r').replace('\n', ' '));
        }
        return font;
    }

    static QTextCharFormat FormatOf(const TFont& font, int parts = fpAll)
    {
        // Parts is a bit mask, and properties whose bit is missing stay unset, so that merging the
        // format leaves them as they are. The four style bits follow fpStyle in the order of the
        // style buttons.
        QTextCharFormat format;
        if (parts & fpName) {
            format.setProperty(NameProperty, font.Name);
            format.setFontFamilies({FontFamily(font.Name)});
        }
        if (parts & fpSize) {
            format.setProperty(SizeProperty, font.Size);
            // Letters are shown at 6 to 56 pixels. A font of 100 pixels appears at 56, while
            // SizeProperty keeps the size that is stored.
            format.setProperty(QTextFormat::FontPixelSize, std::clamp(FontOf(font).pixelSize(), 6, 56));
        }
        if (parts & fpColor)
            format.setForeground(QColorOf(font.Color));
        if (parts & fpStyle)
            format.setFontWeight(font.Style & fsBold ? QFont::Bold : QFont::Normal);
        if (parts & fpStyle << 1)
            format.setFontItalic(font.Style & fsItalic);
        if (parts & fpStyle << 2)
            format.setFontUnderline(font.Style & fsUnderline);
        if (parts & fpStyle << 3)
            format.setFontStrikeOut(font.Style & fsStrikeOut);
        return format;
    }

    TFont FontOfFormat(const QTextCharFormat& format) const
    {
        // A run without the true name or size, which the editor's own format cannot replace,
        // counts as being in the font shown last.
        if (!format.hasProperty(NameProperty) || !format.hasProperty(SizeProperty))
            return Font;
        // The style is put together bit by bit: bold gives 1, italic 2, underline 4 and strike-out
        // 8, so bold and underlined is 5.
        return {format.stringProperty(NameProperty), format.intProperty(SizeProperty),
                uint8_t((format.fontWeight() > QFont::Normal) | format.fontItalic() << 1 |
                        format.fontUnderline() << 2 | format.fontStrikeOut() << 3),
                ColorOf(format.foreground().color())};
    }

    void Fill(const TkvFont& font)
    {
        SpinEdit1->SetValue(LayerAngle(font) % 360);
        SpinEdit1->setEnabled(SpeedButton7->isChecked());
        const auto [letter, line] = SpacingOf(font, Draft.Layer().nGraphic);
        SetStored(SpinEdit2, letter);
        SetStored(SpinEdit3, line);
        // The base class filled this field before AsRich ran, which may have set the width to 0. A
        // new text keeps the width that was handed in.
        if (!Draft.IsNew)
            Widths->setEditText(QString::number(font.nMaxWidth));
        ShowEdge(EdgeOf(font, Draft.Layer().nGraphic));
        const QString text = TextOf(font.nText);
        QTextCursor cursor(RichEdit1->document());
        // Gives the first line a font even when there is no text to insert.
        cursor.setBlockCharFormat(FormatOf(FontIn(font)));
        for (int from = 0, to = 0; from < text.size(); from = to) {
            const int slot = font.nTextFontID[from];
            // Extends the run while the font number stays the same, and never parts CR from LF,
            // which would make two line breaks. With "ab", CR, LF, "cd" and the numbers 0 0 0 1 1
            // 1, LF still joins the first run, and the second is "cd".
            while (to < text.size() && (font.nTextFontID[to] == slot || text.mid(to - 1, 2) == "\r\n"))
                ++to;
            // Numbers from 1 up point into Fnts, one place lower; 0 and numbers beyond its end
            // mean the record's own font.
            const bool own = slot > 0 && slot <= int(std::size(font.Fnts));
            cursor.insertText(text.mid(from, to - from),
                              FormatOf(own ? FontIn(font.Fnts[slot - 1]) : FontIn(font)));
        }
        // Undo must not take back the filling itself.
        RichEdit1->document()->clearUndoRedoStacks();
        RichEdit1->moveCursor(QTextCursor::Start);
        // The first letter typed then replaces the whole sample text.
        if (Draft.IsNew)
            RichEdit1->selectAll();
        // Called by hand, since the cursor's signal is not connected yet.
        FollowCaret();
    }

    bool Composing() const { return !RichEdit1->textCursor().block().layout()->preeditAreaText().isEmpty(); }

    // A text without letters keeps the font that was shown last.
    void FollowCaret()
    {
        // In an empty text the controls decide and the editor follows; otherwise the controls
        // follow the letter at the cursor. Unfinished input is left alone, as its format may not
        // be ours.
        if (RichEdit1->document()->isEmpty())
            RichEdit1->setCurrentCharFormat(FormatOf(Font));
        else if (!Composing())
            ShowFont(FontOfFormat(RichEdit1->currentCharFormat()));
    }

    void FontChosen(int parts) override
    {
        // With a selection just the changed part is merged, so letters of two sizes made bold keep
        // their sizes. Without one, the next letter gets the complete font.
        RichEdit1->mergeCurrentCharFormat(
            FormatOf(Font, RichEdit1->textCursor().hasSelection() ? parts : fpAll));
    }

    // Stores the text with CR LF, and the font of each UTF-16 unit. The first font is the record's own. False
    // when there are too many fonts.
    bool ReadText(TkvFont& font) const
    {
        QString text;
        std::vector<TFont> fonts;
        std::vector<uint8_t> ids;
        for (QTextBlock block = RichEdit1->document()->begin(); block.isValid(); block = block.next()) {
            if (block.blockNumber() > 0) {
                text += "\r\n";
                // A line break takes the font of the unit before it, so it never adds a font.
                // Breaks before the first letter get 0.
                ids.resize(text.size(), ids.empty() ? 0 : ids.back());
            }
            for (auto run = block.begin(); !run.atEnd(); ++run) {
                const TFont used = FontOfFormat(run.fragment().charFormat());
                const size_t slot =
                    std::ranges::find_if(fonts, [&](const TFont& known) { return Same(known, used); }) -
                    fonts.begin();
                // Slot 0 is the record's own font and the others lie in Fnts, so one font more
                // than Fnts has entries can be held.
                if (slot > std::size(font.Fnts))
                    return false;
                if (slot == fonts.size())
                    fonts.push_back(used);
                // One separator becomes two units, so the numbers are extended after the
                // replacement, by the length of the text.
                text += run.fragment().text().replace(QChar::LineSeparator, "\r\n");
                ids.resize(text.size(), uint8_t(slot));
            }
        }
        SetText(font.nText, text);
        // A CR in the last unit has lost its LF to the cut, and half a line break must not remain.
        if (font.nText[MaxUnits - 1] == '\r')
            font.nText[MaxUnits - 1] = 0;
        // First cut to the text that was really stored, then lengthened with zeros, so that no
        // numbers of lost letters stay behind the end.
        ids.resize(TextOf(font.nText).size());
        ids.resize(std::size(font.nTextFontID));
        std::ranges::copy(ids, font.nTextFontID);
        Store(font, fonts.empty() ? Font : fonts[0]);
        std::ranges::fill(font.Fnts, TkvFontInfo{});
        for (size_t i = 1; i < fonts.size(); ++i)
            Store(font.Fnts[i - 1], fonts[i]);
        return true;
    }

    QString Read(TkvFont& font, TqzGraphic& graphic) override
    {
        if (!ReadText(font))
            return "文字格式过多！";
        // Columns win when both boxes are checked, and the turning then shows in the layer angle
        // alone. With neither checked, a style other than these two is kept.
        if (SpeedButton6->isChecked())
            font.nStyle = tsColumns;
        else if (SpeedButton7->isChecked())
            font.nStyle = tsTurnedLine;
        else if (font.nStyle == tsColumns || font.nStyle == tsTurnedLine)
            font.nStyle = tsLines;
        // The angle is 0 whenever turning is switched off, because unchecking the box resets the
        // field.
        SetLayerAngle(font, SpinEdit1->Value());
        SetSpacing(font, graphic, {Stored(SpinEdit2), Stored(SpinEdit3)});
        SetEdge(font, graphic, Edge());
        font.LineAlign = ComboBox4->currentIndex();
        font.nMaxWidth = LineWidth();
        font.nOptimize = uint8_t(Cb4->currentIndex());
        return {};
    }

    // What the record cannot hold is removed from the editor too.
    void Preview() override
    {
        if (Composing())
            return;
        // A trial record, read just to learn whether the text fits. With too many fonts the last
        // step is undone and the controls are set back to what the text now has.
        TkvFont font{};
        if (!ReadText(font)) {
            RichEdit1->undo();
            FollowCaret();
            ShowMessage(this, "文字格式过多！", QMessageBox::Warning);
            return;
        }
        // The editor counts a line break as one character, the record as two, so CR is left out.
        // The document also counts a closing separator: "ab", a break and "cd" give 5 kept
        // characters and a count of 6, so nothing is cut.
        if (const int kept = int(TextOf(font.nText).remove('\r').size());
            kept < RichEdit1->document()->characterCount() - 1) {
            QTextCursor rest(RichEdit1->document());
            // Joined to the user's last step, so that one undo takes back both the typing and the
            // cut.
            rest.joinPreviousEditBlock();
            rest.setPosition(kept);
            rest.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
            rest.removeSelectedText();
            rest.endEditBlock();
        }
        QPalette colors = RichEdit1->palette(); // light letters need a darker background
        colors.setColor(QPalette::Base, GroundOfText(Font.Color));
        RichEdit1->viewport()->setPalette(colors);
        TTextDialog::Preview();
    }

    // While the dialog holds the document, nothing else can change the document or become active instead.
    void Hold(bool on)
    {
        for (TForm2* other : main.Documents())
            if (other != &Draft.Document)
                other->setEnabled(!on);
        // The current tool is finished before its code is replaced, both on taking hold and on
        // letting go.
        Draft.Document.FinishTool();
        if (on) {
            refusing.emplace();
            // The starting point for noticing a drag at the next release of the mouse.
            place = PlaceOfText();
            qApp->installEventFilter(this);
        } else {
            refusing.reset();
            qApp->removeEventFilter(this);
        }
        main.SetToolCode(on ? tcTextMover : oldToolID);
    }

    bool MayClick(const QObject* target, const QMouseEvent& event) const
    {
        TForm2& document = Draft.Document;
        // The right button and Ctrl are refused even over the document.
        if (event.button() == Qt::RightButton || event.modifiers() & Qt::ControlModifier)
            return false;
        // Scroll bars and the window buttons of a maximised document are known by class name, the
        // latter because Qt keeps that class private.
        return target == &document || IsWithin(target, &document.View()) ||
               IsWithin(target, &main.Navigator()) || target->inherits("QScrollBar") ||
               target->inherits("QMdi::ControllerWidget");
    }

    TPoint PlaceOfText() const { return {Draft.Layer().lx, Draft.Layer().ly}; }

    void TypeOn()
    {
        // Dragging the text made the main window active, so the focus alone would not bring the
        // keys back.
        activateWindow();
        RichEdit1->setFocus();
    }

    bool eventFilter(QObject* target, QEvent* event) override
    {
        // True for widgets of the main window, except while a modal dialog is open. The dialog
        // descends from the document, so its own widgets have to be left out by name.
        const auto outside = [&] {
            return target->isWidgetType() && IsWithin(target, &main) && !IsWithin(target, this) &&
                   !QApplication::activeModalWidget();
        };
        switch (event->type()) {
        case QEvent::Close:
            // The draft is settled before the window closes; the event itself goes on.
            if (target == &main || target == &Draft.Document)
                Leave();
            return false;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return outside() && !MayClick(target, static_cast<QMouseEvent&>(*event));
        case QEvent::MouseButtonRelease:
            // If the text has another place than at the last release, it was dragged, and the user
            // can go on typing.
            if (const TPoint before = std::exchange(place, PlaceOfText()); place != before)
                TypeOn();
            return false;
        case QEvent::Wheel:
            return outside() && !IsWithin(target, &Draft.Document) && !IsWithin(target, &main.Navigator());
        case QEvent::KeyPress:
            // The base class sees the key first, as Enter in the size field is its business. Space
            // still reaches the document, other keys stop here.
            if (TTextDialog::eventFilter(target, event))
                return true;
            return outside() && !(static_cast<QKeyEvent&>(*event).key() == Qt::Key_Space &&
                                  IsWithin(target, &Draft.Document));
        case QEvent::KeyRelease: // Alt would open the menu bar
            return outside() && static_cast<QKeyEvent&>(*event).key() != Qt::Key_Space;
        case QEvent::Shortcut:
            // A shortcut goes to an action, which is no widget, so the test for outside cannot
            // serve. Outside the dialog, the actions of the zoom menu get through; for a target
            // that is no action the cast gives null, which the menu does not contain.
            return !IsWithin(target, this) && !QApplication::activeModalWidget() &&
                   !main.PopupMenu("mnuZoom")->actions().contains(qobject_cast<QAction*>(target));
        case QEvent::ContextMenu:
        case QEvent::DragEnter:
        case QEvent::Drop:
            return outside();
        default:
            return false;
        }
    }

    // Must stay before oldToolID, which is initialised from it.
    TForm1& main;
    const int oldToolID;
    // Has a value while the document is held, and done relies on that.
    std::optional<TRefuseRequests> refusing;
    TPoint place; // of the text, after the last release of the mouse
    QTextEdit* RichEdit1;
    QComboBox* ComboBox4;
    QCheckBox *SpeedButton6, *SpeedButton7;
};
}

void OpenRichTextDialog(TTextDraft draft, const QString& width)
{
    (new TFormAddText(std::move(draft), width))->show();
}
}
