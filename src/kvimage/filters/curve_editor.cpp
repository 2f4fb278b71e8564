/*
 * Draws and edits tone curves, one per channel, in a box of 256 x 256 pixels. Points are kept in
 * box coordinates with y growing downward, so the output level of a point is 255 - y. Mouse, level
 * fields, Delete key, reset and presets change the curves, redraw the box and report through
 * OnChanged. The selected index must fit the curve shown, so it goes back to 0 whenever another
 * curve may have come into view. The box is a plain widget whose paint and mouse events are
 * handled in the editor's event filter.
 */
#include "filters/curve_editor.h"

#include "filters/histogram.h"
#include "platform/file_name.h"
#include "platform/numbers.h"
#include "ui/ask_text.h"
#include "ui/balloon_tip.h"
#include "ui/content_list.h"
#include "ui/dialog.h"
#include "ui/rows.h"

#include <QFileInfo>
#include <QGroupBox>
#include <QMouseEvent>
#include <QPainter>
#include <QShortcut>

namespace kvimage
{
static QLineEdit* LevelEdit(QWidget* parent, const QString& name)
{
    auto* const edit = Named(new TDigitEdit(parent), name);
    // Limits the length, not the value: 999 passes here and is dealt with by the edit handler.
    // Empty text passes too, so that a number can be cleared and typed anew.
    edit->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]{0,3}"), edit));
    edit->setFixedWidth(68);
    return edit;
}

TCurveEditor::TCurveEditor(QWidget* parent, const TCurves& given, int channel, int most)
    : QWidget(parent), PB(Named(new QWidget(this), "PB")), curves(given), most(most)
{
    // Later code reads the first and last point without a check, so a curve that is not valid is
    // replaced before anything is drawn.
    for (TToneCurve& curve : curves)
        if (!curve.Valid())
            curve = {};
    Label1 = Text(this, "Label1", "通道:");
    CB = List(this, "CB", {"RGB （亮度）", "红色", "绿色", "蓝色"}, Clamp(channel, 0, 3));
    CB->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Image1 = Text(this, "Image1", {});
    Image2 = Text(this, "Image2", {});
    SpinEdit1 = LevelEdit(this, "SpinEdit1");
    SpinEdit2 = LevelEdit(this, "SpinEdit2");
    QPushButton* const BitBtn1 = Button(this, "BitBtn1", "重置(&R)");
    // At this fixed size a mouse position is a pair of levels, with no scaling.
    PB->setFixedSize(256, 256);
    PB->setCursor(Qt::CrossCursor);
    PB->setFocusPolicy(Qt::ClickFocus);

    auto* chart = new QGridLayout;
    chart->setSpacing(4);
    chart->addLayout(InRow({Label1, CB}), 0, 0, 1, 2);
    chart->addWidget(Image1, 1, 0);
    chart->addWidget(PB, 1, 1);
    chart->addWidget(Image2, 2, 1);
    auto* side = new QVBoxLayout;
    auto* levels = new TRows(this, side);
    levels->Add("Label2", "输入:", {SpinEdit1});
    levels->Add("Label3", "输出:", {SpinEdit2});
    side->addWidget(BitBtn1);
    side->addStretch();
    side->addWidget(MakePresets());
    auto* all = new QHBoxLayout(this);
    all->setContentsMargins({});
    all->addLayout(chart);
    all->addSpacing(10);
    all->addLayout(side, 1);

    connect(CB, &QComboBox::currentIndexChanged, this, &TCurveEditor::ShowChannel);
    connect(BitBtn1, &QPushButton::clicked, this, [this] {
        curves = {};
        ShowChannel();
    });
    // textEdited comes from typing, not from setText, so ShowPoint can fill the fields without
    // changing the curve. An empty field leaves the point where it is. The output is flipped and
    // clamped: 200 gives y = 55, and 999 counts as 255 and gives y = 0.
    for (QLineEdit* edit : {SpinEdit1, SpinEdit2}) {
        connect(edit, &QLineEdit::textEdited, this, [=, this](const QString& text) {
            if (text.isEmpty())
                return;
            if (edit == SpinEdit1)
                Curve().MovePoint(selid, text.toInt(), true);
            else
                Curve().Points[selid].y = 255 - Clamp255(text.toInt());
            // ShowPoint is not called here, as it would rewrite the text under the user's cursor.
            PB->update();
            OnChanged();
        });
        // Puts back the levels the point really has, after a field was left empty or held too
        // large a number.
        connect(edit, &QLineEdit::editingFinished, this, &TCurveEditor::ShowPoint);
    }
    for (QWidget* control : std::initializer_list<QWidget*>{PB, SpinEdit1, SpinEdit2})
        control->installEventFilter(this);
    // Delete works wherever the focus is in the dialog. Holding the key removes only one point.
    (new QShortcut(Qt::Key_Delete, this, this, &TCurveEditor::DeletePoint))->setAutoRepeat(false);
    // This also calls OnChanged, which is still the empty default, because an owner can set it
    // only after construction.
    ShowChannel();
}

QWidget* TCurveEditor::MakePresets()
{
    auto* box = Named(new QGroupBox("预设值", this), "GroupBox1");
    Cb1 = List(box, "Cb1", {});
    Cb1->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    QPushButton* const Button1 = Button(box, "Button1", "载入预设值(&L)");
    QPushButton* const Button2 = Button(box, "Button2", "保存到预设列表(&S)...");
    auto* column = new QVBoxLayout(box);
    for (QWidget* part :
         std::initializer_list<QWidget*>{Text(box, "Label5", "预设列表:"), Cb1, Button1, Button2})
        column->addWidget(part);
    connect(Button1, &QPushButton::clicked, this, &TCurveEditor::LoadPreset);
    connect(Button2, &QPushButton::clicked, this, &TCurveEditor::SavePreset);
    UpdateCurveList();
    return box;
}

// The hidden list keeps its index, so Channel() still picks the curve being edited.
void TCurveEditor::HideChannels()
{
    Label1->hide();
    CB->hide();
}

void TCurveEditor::SetHistogram(const TZFTRcd& counts)
{
    zft = counts;
    PB->update();
}

// Serves a channel switch, a reset and a loaded preset alike. It ends in Edited, so a mere switch
// of channel is reported as a change too.
void TCurveEditor::ShowChannel()
{
    const QPixmap ramp = ChannelRamp(Channel());
    // Turned a quarter to the left, the ramp has its left end at the bottom, in step with output
    // levels that grow upward.
    Image1->setPixmap(ramp.transformed(QTransform().rotate(-90)));
    Image2->setPixmap(ramp);
    selid = 0;
    Edited();
}

void TCurveEditor::ShowPoint()
{
    const TPoint point = Curve().Points[selid];
    SpinEdit1->setText(QString::number(point.x));
    SpinEdit2->setText(QString::number(255 - point.y));
    PB->update();
}

// Clearing dn ends a drag. Without it, Delete pressed during a drag would let the mouse carry on
// with the next point, which has taken over the index.
void TCurveEditor::Edited()
{
    dn = false;
    ShowPoint();
    OnChanged();
}

bool TCurveEditor::eventFilter(QObject* watched, QEvent* event)
{
    if (const auto* const edit = qobject_cast<QLineEdit*>(watched)) {
        // An edit keeps the Delete key for itself only when it has something to delete.
        const bool idle = !edit->hasSelectedText() && edit->cursorPosition() == edit->text().size();
        // Swallowing the ShortcutOverride keeps the field from claiming the key, so the Delete
        // shortcut fires. With the cursor behind "128" and nothing selected, Delete removes the
        // curve point; with the cursor before the 8 it removes the digit.
        return idle && event->type() == QEvent::ShortcutOverride &&
               static_cast<QKeyEvent*>(event)->key() == Qt::Key_Delete;
    }
    if (event->type() == QEvent::Paint)
        PBPaint();
    else if (const auto* mouse = dynamic_cast<QMouseEvent*>(event))
        PBMouse(*mouse);
    else
        return false;
    return true;
}

// Paints from back to front: histogram, grid, frame, curve, points.
void TCurveEditor::PBPaint()
{
    QPainter painter(PB);
    const QColor paper = palette().color(QPalette::Base);
    painter.fillRect(PB->rect(), paper);
    const int largest = *std::max_element(&zft.Cnt[0], &zft.Cnt[256]);
    // With no counts at all the loop does not run, which avoids the division by 0. The tallest bar
    // is 246 pixels high; a level with half that count gets 123 and starts at y = 133.
    for (int level = 0; largest > 0 && level < 256; ++level) {
        const int height = Round(zft.Cnt[level] * (246.0 / largest));
        painter.fillRect(level, 256 - height, 1, height, paper.darker(115));
    }
    painter.setPen(QPen(palette().color(QPalette::Dark), 1, Qt::DotLine));
    for (const int at : {64, 128, 192}) {
        painter.drawLine(at, 0, at, 255);
        painter.drawLine(0, at, 255, at);
    }
    painter.setPen(palette().color(QPalette::Dark));
    painter.drawRect(0, 0, 255, 255);

    const std::vector<TPoint>& points = Curve().Points;
    // The line starts at x = 0 and ends at x = 255 at the heights of the outer points, so it is
    // level beyond them.
    QPolygon line{{0, points.front().y}};
    for (const TPoint& point : Curve().Polyline())
        line << QPoint(point.x, Clamp255(point.y));
    line << QPoint(255, points.back().y);
    painter.setRenderHint(QPainter::Antialiasing);
    // Half a pixel moves the coordinates to pixel centres, so that straight antialiased lines stay
    // sharp.
    painter.translate(0.5, 0.5);
    painter.setPen(Qt::black);
    painter.drawPolyline(line);
    for (int i = 0; i < int(points.size()); ++i) {
        painter.setBrush(i == selid ? Qt::black : Qt::white);
        painter.drawRect(points[i].x - 4, points[i].y - 4, 8, 8);
    }
}

// A drag moves only the curve; the picture follows at the release.
void TCurveEditor::PBMouse(const QMouseEvent& event)
{
    const TPoint at{event.pos().x(), event.pos().y()};
    if (event.type() == QEvent::MouseButtonRelease) {
        if (dn)
            Edited();
        return;
    }
    // What is left here is a press or a double click. A negative index from AddPoint starts no
    // drag and keeps the old selection.
    if (event.type() != QEvent::MouseMove) {
        CloseBalloonTip();
        const int index = Curve().AddPoint(at, most);
        dn = index >= 0;
        selid = dn ? index : selid;
    } else if (dn) {
        Curve().MovePoint(selid, at.x, false);
        // While the button is held, moves arrive from outside the box as well: y = -20 is kept as
        // 0 and y = 300 as 255.
        Curve().Points[selid].y = Clamp255(at.y);
    }
    ShowPoint();
}

// Removes the selected point, if it is an inner one.
void TCurveEditor::DeletePoint()
{
    std::vector<TPoint>& points = Curve().Points;
    // The first and last points stay. After the erase selid names the following point, which
    // exists because the last one cannot be erased: of three points, deleting number 1 selects the
    // end point.
    if (selid > 0 && selid + 1 < int(points.size())) {
        points.erase(points.begin() + selid);
        Edited();
    }
}

void TCurveEditor::UpdateCurveList(const QString& chosen)
{
    const QSignalBlocker quiet(Cb1);
    Cb1->clear();
    for (const TContentFile& file : ListContent("Curve", {"*.cve"}))
        Cb1->addItem(file.Title(), file.Path);
    // A title that is not found gives -1 and so selects the first entry. An empty list stays at
    // -1, which LoadPreset checks.
    Cb1->setCurrentIndex(std::max(0, Cb1->findText(chosen)));
}

void TCurveEditor::LoadPreset()
{
    if (Cb1->currentIndex() < 0)
        return;
    const auto preset = kvLoadCurveFromFile(Cb1->currentData().toString());
    if (!preset) {
        ShowError(this, "载入文件失败！");
        return;
    }
    // Replaces the curve of the shown channel alone, and not before the file has been read, so a
    // failed load changes nothing.
    Curve() = *preset;
    Curve().Shorten(most);
    ShowChannel();
}

void TCurveEditor::SavePreset()
{
    // Cancel and a blank name both end here without a message.
    const QString name = AskText(this, "保存到预设列表", "请输入预设名称：").value_or(QString());
    if (name.trimmed().isEmpty())
        return;
    const QString folder = UserFolder("Curve"), path = folder + name + ".cve";
    // The name is checked before the path reaches the disk, so one that is not a plain file name
    // creates no folder or file.
    if (!IsPlainFileName(name)) {
        ShowError(this, "请输入正确的文件名。");
        return;
    }
    if (QFileInfo::exists(path) &&
        !Confirms(this, "名称为 " + name + " 的预设值已存在，是否要替换已存在的文件？"))
        return;
    if (QDir().mkpath(folder) && kvSaveCurveToFile(path, Curve()))
        UpdateCurveList('>' + name);
    else
        ShowError(this, "保存文件失败！");
}
}
