/*
 * Builds the bar that shows the settings of the current tool and reads them back as one
 * TToolOptions. MakePanels() uses the short-lived TPanel to fill one row per group of tools, and
 * named controls go into the hash `controls`, through which the other methods find them.
 * ShowOptions() maps a tool code to its row with PanelOf() and shows the fields that apply;
 * Options() reads the same controls. The widgets themselves hold the settings, apart from the
 * chosen brush, gradient and shape, which are members. Connect() and UnVisibleControl() look up
 * what was built, so the constructor calls them last.
 */
#include "shell/option_bar.h"

#include "docwindow/document_window.h"
#include "docwindow/tool_codes.h"
#include "platform/numbers.h"
#include "platform/texts.h"
#include "shell/blend_modes.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/color_box.h"
#include "ui/controls.h"
#include "ui/icons.h"

#include <QButtonGroup>
#include <QGridLayout>
#include <QStackedLayout>
#include <QWheelEvent>

namespace kvimage
{
// The order counts: Options() hands the index of the chosen item to GetPenStyle(), so a new style
// must stand where that function expects it. Shapes and arrow lines share this list.
static const QStringList PenStyleNames{"实线", "虚线", "点线", "点划线", "双点划线", "内收实线"};
// The index goes into DrawMode unchanged and through GetPenMode() into PenMode, so reordering the
// names would change what a choice stands for.
static const QStringList DrawModeNames{"复制笔", "非复制笔", "异或笔", "反转",   "或笔",   "或笔非",
                                       "或非笔", "非或笔",   "与笔",   "非与笔", "与笔非", "与非笔"};
// Two lists share these names, opnCb3 for shapes and opnCb4 for the fill tool, and both pass their
// index to GetFillMode(). The first starts at index 0, the second at 1, which is "实线".
static const QStringList FillNames{"透明",       "实线",       "水平直线", "垂直直线",
                                   "上斜对角线", "下斜对角线", "十字线",   "交叉对角线"};
// The buttons that open the selection size panel, in Panel14, Panel9 and Panel17. Pressed() must
// know them to leave the panel to their own click handler.
static const QStringList SizeButtons{"Button5", "Button6", "Button7"};

// The radio buttons of the five selection modes, for each panel that has them.
struct TModeButtons
{
    // The place of a name in Names is the number of its mode: Modes() pairs it with the caption at
    // that place, and Options() turns it into a TSelMode.
    const char *Panel, *Names[5];
};
constexpr TModeButtons SelectionModes[] = {
    {"Panel9", {"opnRb4", "opnRb5", "opnRb6", "opnRB14", "opnRb15"}},
    {"Panel10", {"opnRb7", "opnRb8", "opnRb9", "opnRb12", "opnRb13"}},
    {"Panel14", {"opnRb1", "opnRb2", "opnRb3", "opnRb16", "opnRb17"}},
    {"Panel17", {"opnRB18", "opnRB19", "opnRB20", "opnRB21", "opnRB22"}},
    {"Panel18", {"opnRb23", "opnRb24", "opnRb25", "opnRb26", "opnRb27"}},
};

// One row of controls under their names, built from left to right.
class TPanel
{
public:
    // Keep() already runs in the initializer list, so the panel itself gets the event filter and
    // an entry in `controls`, which ShowOptions() later uses to bring it up.
    TPanel(TOptionBar& bar, const char* name) : bar(bar), panel(Keep(Named(new QWidget(&bar), name)))
    {
        row = new QHBoxLayout(panel);
        row->setContentsMargins(6, 0, 6, 0);
        row->setSpacing(5);
        // Holds the panel at the width its controls need, even in a narrower bar. The row is then
        // cut off rather than squeezed, which gives wheelEvent() something to scroll.
        row->setSizeConstraint(QLayout::SetMinimumSize);
        panel->hide();
    }
    // The stretch has to be the last item of the row, so it is added when the TPanel goes out of
    // scope, after the last control. It pushes the controls to the left. The widgets live on,
    // owned by their Qt parents.
    ~TPanel() { row->addStretch(); }

    // Adding a control to the layout also makes it a child of the panel, so callers may create it
    // with the bar as its parent.
    template <class T> T* Add(T* control)
    {
        row->addWidget(control);
        return Keep(control);
    }
    // With a caption, which is shown and hidden together with the control.
    template <class T> T* Add(const char* text, T* control, const char* labelname = "")
    {
        if (row->count() > 0)
            row->addSpacing(5);
        QLabel* label = Add(Text(panel, labelname, text));
        // The buddy is the one link from a caption to its control, and Show() searches for it.
        // Without it the caption would stay behind when the control is hidden.
        label->setBuddy(control);
        return Add(control);
    }

    TSpinEdit* Spin(const char* name, const char* text, int min, int max, int value, const char* label = "")
    {
        return Add(text, ::Spin(panel, name, min, max, value), label);
    }
    QComboBox* List(const char* name, const char* text, const QStringList& items, int index = 0,
                    const char* label = "")
    {
        QComboBox* list = Add(text, ::List(panel, name, items, index), label);
        list->setMaxVisibleItems(15);
        return list;
    }
    QCheckBox* Check(const char* name, const char* text, bool on = true)
    {
        Space(row->count() > 0 ? 5 : 0);
        return Add(::Check(panel, name, text, on));
    }
    QRadioButton* Radio(const char* name, const char* text, bool on = false)
    {
        return Add(::Radio(panel, name, text, on));
    }
    QPushButton* Button(const char* name, const char* text) { return Add(::Button(panel, name, text)); }
    // A button for a command of another folder that opens a list; disabled when there is no such command.
    QPushButton* ListButton(const char* name, const char* text, const char* command)
    {
        QPushButton* button = Button(name, text);
        button->setEnabled(FindCommand(command));
        // The command is looked up again at the click. A disabled button sends no click, so a
        // missing command is not dereferenced. The lambda keeps the bare pointer `command`, so
        // callers must pass a string literal or other text that lives as long as the button.
        QObject::connect(button, &QPushButton::clicked, panel,
                         [&main = bar.main, command] { (*FindCommand(command))(main); });
        return button;
    }
    // A small picture of what is chosen in such a list.
    void Sample(const char* name, const char* text, const char* label)
    {
        QLabel* picture = Add(text, Text(panel, name, {}), label);
        // With scaled contents, a picture of any size is stretched to these 20 by 20 pixels.
        picture->setFixedSize(20, 20);
        picture->setScaledContents(true);
    }
    void Modes()
    {
        const char* const captions[] = {"新建选区", "添加选区", "减选区", "保留重叠区域", "减去旧选区"};
        // The group makes the five buttons exclude each other, and mode 0 starts checked. The name
        // of the panel picks its entry in SelectionModes; for a panel that is not listed there, no
        // button is added.
        auto* group = new QButtonGroup(panel);
        for (const TModeButtons& modes : SelectionModes)
            if (panel->objectName() == modes.Panel)
                for (int i = 0; i < 5; i++)
                    group->addButton(Radio(modes.Names[i], captions[i], i == 0), i);
    }
    void Space(int width) { row->addSpacing(width); }

    operator QWidget*() const { return panel; }

private:
    template <class T> T* Keep(T* control)
    {
        // KeepBrushRatio() depends on this too: a click on the lock box leaves the focus in the
        // width field, so the ratio can be applied at once.
        if (qobject_cast<QAbstractButton*>(control))
            control->setFocusPolicy(Qt::TabFocus); // a click leaves the focus with the picture
        // Wheel events for the fields pass through TOptionBar::eventFilter() first, so that a row
        // that is cut off can scroll instead.
        control->installEventFilter(&bar);
        // Captions without a name stay out of the hash. A second control with the same name would
        // replace the first entry, so names must be unique in the whole bar, not just in the row.
        if (!control->objectName().isEmpty())
            bar.controls.insert(control->objectName(), control);
        return control;
    }

    // Must be declared before `panel`, because Keep() uses it while `panel` is being initialized.
    TOptionBar& bar;
    QWidget* panel;
    QHBoxLayout* row;
};

// Each block creates one TPanel, fills it and hands over its widget; the end of the block closes
// the row. The numbers after the caption of a Spin() are minimum, maximum and start value. The
// object names are the keys that Show(), Connect() and Options() use, so a renamed control must be
// renamed there too.
void TOptionBar::MakePanels()
{
    const auto Ready = [this](const TPanel& panel) { panels->addWidget(panel); };
    {
        TPanel move(*this, "Panel8");
        move.Check("opnCK1", "自动选取图层（当鼠标点击处位于当前图层之外时自动选取其它图层）", false);
        move.Check("MoveChkLink", "同步到所有链接图层");
        move.Check("MoveChkSel", "同步到所有选中的图层");
        move.Add(Text(this, "RulerLabel", "测量值"));
        Ready(move);
    }
    {
        TPanel rounded(*this, "Panel9");
        rounded.Spin("opnEdit1", "圆角宽度:", 0, 10000, 50);
        rounded.Spin("opnEdit2", "圆角高度:", 0, 10000, 50);
        rounded.Space(6);
        rounded.Modes();
        rounded.Check("OpnCk5", "消除锯齿");
        rounded.Button("Button6", "选区尺寸");
        Ready(rounded);
    }
    {
        TPanel wand(*this, "Panel10");
        wand.Spin("opnEdit3", "容差:", 0, 255, 20, "Label4");
        wand.Space(6);
        wand.Modes();
        wand.Check("opnCk12", "消除锯齿");
        Ready(wand);
    }
    {
        TPanel shapes(*this, "Panel11");
        shapes.Spin("opnEdit4", "线宽:", 1, 255, 1);
        shapes.List("opnCb1", "线条样式:", PenStyleNames);
        shapes.List("opnCb2", "绘图模式:", DrawModeNames, 0, "Label7");
        shapes.List("opnCb3", "填充模式:", FillNames, 0, "Label8");
        shapes.Add("填充色:", Named(new TColorBox(this), "opnCorBox1"), "Label9");
        shapes.Spin("opnEdit5", "圆角宽度:", 0, 10000, 50, "Label10");
        shapes.Spin("opnEdit6", "圆角高度:", 0, 10000, 50, "Label11");
        shapes.Check("opnCK9", "消除锯齿");
        shapes.Check("opnCk11", "跟随鼠标");
        Ready(shapes);
    }
    {
        TPanel fill(*this, "Panel12");
        fill.Check("opnCk2", "当鼠标在文字层上点击时编辑被点击文字层的属性");
        fill.List("opnCb4", "填充模式:", FillNames, 1, "Label13");
        fill.Spin("opnEdit16", "溶差:", 0, 255, 0, "Label31");
        fill.Check("opnCk13", "消除锯齿");
        Ready(fill);
    }
    {
        TPanel gradient(*this, "Panel13");
        // The list starts empty; it is reached for filling through GradientBox().
        gradient.List("OpnCB5", "渐变色:", {})->setMinimumWidth(180);
        gradient.ListButton("Button1", "选择", "Button1Click");
        gradient.Space(6);
        gradient.Add(Text(this, "Label15", "渐变选项:"));
        gradient.Check("OpnCk3", "颜色反向", false);
        Ready(gradient);
    }
    {
        TPanel selection(*this, "Panel14");
        selection.Modes();
        selection.Space(6);
        selection.Check("OpnCk4", "消除锯齿");
        selection.Check("OpnCk6", "拖动鼠标绘制选区");
        selection.Check("opnCk10", "跟随鼠标");
        selection.Button("Button5", "选区尺寸");
        Ready(selection);
    }
    {
        TPanel brush(*this, "Panel15");
        brush.Sample("Image1", "画笔风格:", "Label16");
        brush.Add(Text(this, "Label17", "8像素"));
        brush.ListButton("Button3", "选择风格", "Button3Click");
        brush.Spin("opnEdit12", "宽度:", 1, 10000, 1);
        brush.Spin("opnEdit13", "高度:", 1, 10000, 1);
        brush.Check("opnCk7", "锁定")->setToolTip("锁定比例");
        brush.Spin("OpnEdit8", "间距:", 0, 10000, 20)->setToolTip("0 表示自由间隔");
        brush.List("opnCB7", "%　　模式:", BlendModeNames());
        brush.Spin("OpnEdit9", "不透明度:", 0, 100, 100);
        brush.Check("opnCk16", "旋转:", false);
        QComboBox* angle = brush.Add(::List(
            this, "opnCb8",
            {"随机旋转", "5 度", "10 度", "15 度", "20 度", "30 度", "45 度", "60 度", "90 度", "180 度"}));
        angle->setEditable(true);
        angle->setEditText("15 度");
        // Options() takes BrushAngle from this property, not from the text. After Connect(),
        // RotationChanged() updates it with each change of the text.
        angle->setProperty("Tag", 0);
        angle->setToolTip("可随意输入一个-360 至 360之间的值");
        angle->setEnabled(false);
        Ready(brush);
    }
    {
        TPanel light(*this, "Panel16");
        light.Radio("opnRb10", "按百分比加亮:", true);
        light.Add(::Spin(this, "opnEdit10", 0, 100, 20));
        light.Add(Text(this, "Label22", "%"));
        light.Space(10);
        light.Radio("opnRb11", "按数值加亮:");
        light.Add(::Spin(this, "opnEdit11", 0, 255, 5));
        // It lies over the documents, so that the toolbox stays where it is under the pointer.
        second = light;
        // Unlike the other rows, this one is not added to the stack, because it is shown together
        // with Panel15 and not in its place.
        second->setParent(main.centralWidget());
        // Gives the row a background of its own from the style; the documents below could show
        // through otherwise.
        second->setAttribute(Qt::WA_StyledBackground);
        second->layout()->setContentsMargins(8, 1, 8, 3);
    }
    {
        TPanel shape(*this, "Panel17");
        shape.Sample("Image2", "选区形状:", "Label23");
        shape.Add(Text(this, "Label24", "版权符"));
        shape.ListButton("Button4", "选择形状", "Button4Click");
        shape.Modes();
        shape.Button("Button7", "选区尺寸");
        Ready(shape);
    }
    {
        TPanel smart(*this, "Panel18");
        smart.List("opnCb6", "选区类型:", {"单行选区", "单列选区", "单行和单列交叉选区"}, 0, "Label30");
        smart.Spin("opnEdit14", "探索半径:", 0, 100, 5, "Label28");
        smart.Spin("opnEdit15", "差值:", 0, 255, 128, "Label29");
        smart.Space(6);
        smart.Modes();
        smart.Check("opnCk8", "消除锯齿");
        Ready(smart);
    }
    {
        TPanel pinch(*this, "Panel19");
        pinch.Spin("opnEdit17", "收缩区域直径:", 2, 10000, 100, "Label32");
        pinch.Add(Text(this, "Label33", "像素"));
        pinch.Spin("opnEdit18", "收缩值:", 1, 100, 6, "Label34");
        pinch.Check("opnCk15", "优化处理");
        pinch.Check("opnCk14", "保持边缘清晰");
        Ready(pinch);
    }
    {
        TPanel arrows(*this, "PanelLineEx");
        arrows.Spin("SpinEdit2", "线宽:", 1, 255, 1);
        arrows.List("ComboBox1", "线条样式:", PenStyleNames);
        arrows.Space(6);
        arrows.Check("CheckBox1", "起点箭头: 宽度:", false);
        // Limits of 0 and 0 leave the field without a range, so the start value 8 stands.
        // Options() does the limiting.
        arrows.Add(::Spin(this, "SpinEdit3", 0, 0, 8));
        arrows.Spin("SpinEdit4", "高度:", 0, 0, 6);
        arrows.Check("CheckBox2", "实心", false);
        arrows.Space(6);
        arrows.Check("CheckBox3", "终点箭头: 宽度:");
        arrows.Add(::Spin(this, "SpinEdit5", 0, 0, 8));
        arrows.Spin("SpinEdit6", "高度:", 0, 0, 6);
        arrows.Check("CheckBox4", "实心");
        Ready(arrows);
    }
    {
        TPanel balance(*this, "Panel21");
        balance.Radio("RadioButton1", "白平衡", true);
        balance.Radio("RadioButton2", "前景色平衡");
        balance.Radio("RadioButton3", "平衡指定颜色:");
        balance.Add(Named(new TColorBox(this), "ColorBox1"));
        Ready(balance);
    }
}

// Drops down from the buttons "选区尺寸".
void TOptionBar::MakeSizePanel()
{
    // A child of the top window and not of the bar, so that it can reach down over the documents
    // without being clipped to the height of the bar.
    size = Named(new QWidget(main.window()), "Panel20");
    size->setAutoFillBackground(true);
    size->setAttribute(Qt::WA_StyledBackground);
    size->hide();
    controls.insert("Panel20", size);
    auto* grid = new QGridLayout(size);
    // Enters the control in the hash as TPanel does, but without the event filter, since this
    // panel does not scroll with the bar. A control takes one grid row and `columns` columns.
    const auto Place = [&](QWidget* control, int row, int column, int columns = 1) {
        controls.insert(control->objectName(), control);
        grid->addWidget(control, row, column, 1, columns);
    };
    const auto Number = [&](const char* name, const char* text) {
        QLineEdit* edit = NumberEdit(size, name, text);
        edit->setFixedWidth(52);
        return edit;
    };
    Place(Radio(size, "OpnRrB1", "任意大小", true), 0, 0, 2);
    // Each line holds a radio button, its caption and the fields for width and height. Line i goes
    // into grid row i + 1, below the button for any size. The ratio starts at 1 to 1, the fixed
    // size at 64 by 64.
    const char* const rows[2][4] = {{"OpnRrB2", "固定比例:", "Edit1", "Edit2"},
                                    {"OpnRrb3", "固定大小:", "Edit3", "Edit4"}};
    for (int i = 0; i < 2; i++) {
        Place(Radio(size, rows[i][0], rows[i][1]), i + 1, 0);
        grid->addWidget(new QLabel("宽:", size), i + 1, 1);
        Place(Number(rows[i][2], i == 0 ? "1" : "64"), i + 1, 2);
        grid->addWidget(new QLabel("高:", size), i + 1, 3);
        Place(Number(rows[i][3], i == 0 ? "1" : "64"), i + 1, 4);
    }
    // The index goes into SelUnit unchanged, so the order of the units must stay as the readers of
    // that field expect it.
    Place(List(size, "OpnCcb1", {"像素", "毫米", "厘米", "英寸"}), 3, 2, 3);
}

TOptionBar::TOptionBar(TForm1& main) : QWidget(&main), main(main)
{
    setObjectName("Panel7");
    auto* first = new QWidget(this);
    panels = new QStackedLayout(first);
    // Together with the Ignored policy below, this lets the window become narrower than the widest
    // row. Otherwise the rows would set a minimum width for the whole window.
    panels->setSizeConstraint(QLayout::SetNoConstraint);
    first->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    caption = new QLabel("在选用某绘图工具后，可在此处设置其选项。", first);
    caption->setContentsMargins(8, 0, 0, 0);
    caption->setEnabled(false);
    panels->addWidget(caption);
    MakePanels();
    MakeSizePanel();
    Image3 = IconButton(this, "Image3", "互联网上的帮助", Icon("help"), {16, 16});
    main.Attach(Image3, "N39");

    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->setSpacing(2);
    row->addWidget(first, 1);
    row->addWidget(Image3);
    Connect();
    UnVisibleControl();
}

// A narrow window cuts the row off; the wheel brings the rest.
void TOptionBar::wheelEvent(QWheelEvent* event)
{
    QWidget* const row = panels->currentWidget();
    // The parent is the widget that holds the stack, so this is the width that is cut off. A row
    // of 900 in a space of 600 lacks 300: a wheel step of -120 moves it from 0 to -120, and
    // further steps stop at -300. A row that fits lacks 0 and stays at the left edge.
    const int lacking = std::max(0, row->width() - row->parentWidget()->width());
    row->move(Clamp(row->x() + event->angleDelta().y(), -lacking, 0), row->y());
}

// While it does so, it changes no field that comes under the pointer.
bool TOptionBar::eventFilter(QObject* target, QEvent* event)
{
    if (event->type() != QEvent::Wheel)
        return false;
    const QWidget* const row = panels->currentWidget();
    // When the row fits, the wheel is left to the field. The second row and the panel itself do
    // not lie inside `row`, so their events go on as usual. The cast holds because Keep() installs
    // this filter on widgets.
    if (row->width() <= row->parentWidget()->width() || !row->isAncestorOf(static_cast<QWidget*>(target)))
        return false;
    wheelEvent(static_cast<QWheelEvent*>(event));
    if (TForm2* const document = main.ActiveDocument())
        document->setFocus(); // the wheel has given it to the field
    return true;
}

// The choice of signal matters here: toggled is also sent when code changes a box, clicked is not.
// Control() gives null for an unknown name or another type, so each name must match its entry
// exactly, including its irregular upper and lower case.
void TOptionBar::Connect()
{
    // These boxes also change the smoothness of the present selection.
    for (const char* name : {"OpnCk4", "OpnCk5", "opnCk8"})
        connect(Control<QCheckBox>(name), &QCheckBox::toggled, this, [this](bool on) {
            if (TForm2* document = main.ActiveDocument())
                document->qzImg->SelRgn.nOptimize = on;
        });
    for (const QString& name : SizeButtons) {
        auto* button = Control<QPushButton>(name);
        connect(button, &QPushButton::clicked, this, [this, button] { ToggleSelectionSize(button); });
    }
    // The argument says which field leads: true for the width, false for the height.
    connect(Control<TSpinEdit>("opnEdit12"), &TSpinEdit::Changed, this, [this] { KeepBrushRatio(true); });
    connect(Control<TSpinEdit>("opnEdit13"), &TSpinEdit::Changed, this, [this] { KeepBrushRatio(false); });
    connect(Control<QCheckBox>("opnCk7"), &QCheckBox::clicked, this, [this] { KeepBrushRatio(true); });

    auto* rotates = Control<QCheckBox>("opnCk16");
    auto* angle = Control<QComboBox>("opnCb8");
    // SetBrushRotation() ticks the box from code, which should enable the list but not rewrite its
    // text. So the enabling follows toggled, and the change of text follows clicked.
    connect(rotates, &QCheckBox::toggled, angle, &QWidget::setEnabled);
    connect(rotates, &QCheckBox::clicked, this, [angle](bool on) {
        if (!on)
            angle->setEditText("0 度");
        else if (angle->currentText() == "随机旋转" || angle->currentText() == "智能旋转")
            angle->setProperty("Tag", 1);
    });
    connect(angle, &QComboBox::editTextChanged, this, &TOptionBar::RotationChanged);

    for (const char* name : {"RadioButton1", "RadioButton2", "RadioButton3"})
        connect(Control<QRadioButton>(name), &QRadioButton::clicked, this,
                [this] { main.SetStatus(2, BalanceHint()); });
}

// The first choice asks for a spot that should be grey; the other two share the second text.
QString TOptionBar::BalanceHint() const
{
    return Control<QRadioButton>("RadioButton1")->isChecked() ? "在图像中应该为灰度的地方点击鼠标左键"
                                                              : "在图像中要平衡颜色的地方点击鼠标左键";
}

// adjustSize() comes first because the width is needed to keep the panel inside the window. With a
// window of 800, a panel of 300 and a button at 620, it opens at x = 500. The same button closes
// the panel again.
void TOptionBar::ToggleSelectionSize(QWidget* button)
{
    size->adjustSize();
    const QPoint below = button->mapTo(&main, QPoint(0, button->height() + 4));
    size->move(std::min(below.x(), main.width() - size->width()), below.y());
    size->setVisible(!size->isVisible());
    size->raise();
}

void TOptionBar::HideSelectionSize()
{
    size->hide();
}

// A press on an opening button is left alone: if it hid the panel, the click that follows would
// find it hidden and open it again. Presses on the panel or its fields keep it open as well.
void TOptionBar::Pressed(QWidget* target)
{
    const bool opener = SizeButtons.contains(target->objectName());
    if (size->isVisible() && !opener && target != size && !size->isAncestorOf(target))
        HideSelectionSize();
}

// Acts just on the field that has the focus. SetValue() may make the other field report a change
// too, but without the focus that call returns at once, so the two do not chase each other. The
// ratio is that of the chosen brush, not of the earlier fields: for a brush of 40 by 20, a typed
// width of 100 gives the height 100 * 20 / 40 = 50.
void TOptionBar::KeepBrushRatio(bool widthchanged)
{
    auto* edited = Control<TSpinEdit>(widthchanged ? "opnEdit12" : "opnEdit13");
    auto* other = Control<TSpinEdit>(widthchanged ? "opnEdit13" : "opnEdit12");
    if (!Control<QCheckBox>("opnCk7")->isChecked() || !edited->hasFocus() || edited->Empty())
        return;
    const int from = widthchanged ? Brush.Width : Brush.Height,
              to = widthchanged ? Brush.Height : Brush.Width;
    // A brush size of 0 would mean a division by zero, so the other field then stays as it is. The
    // product is taken in double to keep the fraction for Round().
    if (from > 0)
        other->SetValue(Round(double(edited->Value()) * to / from));
}

// The property is 1 for "随机旋转" and otherwise the number read from the text. Options() passes the
// text along as well, which tells a random rotation from one of 1 degree.
void TOptionBar::RotationChanged()
{
    auto* angle = Control<QComboBox>("opnCb8");
    const QString text = angle->currentText();
    angle->setProperty("Tag", text == "随机旋转" ? 1 : LenientInt(text));
}

void TOptionBar::SetFillColor(TColor color)
{
    Control<TColorBox>("opnCorBox1")->SetSelected(color);
}

void TOptionBar::SetBrushSpacing(int spacing)
{
    Control<TSpinEdit>("OpnEdit8")->SetValue(spacing);
}

void TOptionBar::SetBrushSize(TSize size)
{
    Control<TSpinEdit>("opnEdit12")->SetValue(size.width);
    Control<TSpinEdit>("opnEdit13")->SetValue(size.height);
}

void TOptionBar::SetBrushRotation(int degrees, bool random)
{
    // The order counts: a new text runs RotationChanged(), which writes its own reading to the
    // property, so `degrees` is stored last. With 30 and false the text becomes "30度", the box is
    // ticked and the property is 30. With 0 the box is cleared and the list disabled, even if
    // `random` is true.
    auto* const angle = Control<QComboBox>("opnCb8");
    angle->setEditText(random ? "随机旋转" : QString::number(degrees) + "度");
    Control<QCheckBox>("opnCk16")->setChecked(degrees != 0);
    angle->setEnabled(degrees != 0);
    angle->setProperty("Tag", degrees);
}

void TOptionBar::ShowMeasured(const QString& text)
{
    Control<QLabel>("RulerLabel")->setText(text);
}

QComboBox& TOptionBar::GradientBox() const
{
    return *Control<QComboBox>("OpnCB5");
}

void TOptionBar::ShowGradientButton(bool on)
{
    Control("Button1")->setVisible(on);
}

// The struct just points at widgets that the bar owns, so it must not be used after the bar is
// gone.
TOptionBar::TChoice TOptionBar::BrushChoice() const
{
    return {Control<QLabel>("Image1"), Control<QLabel>("Label16"), Control<QLabel>("Label17"),
            Control("Button3")};
}

TOptionBar::TChoice TOptionBar::ShapeChoice() const
{
    return {Control<QLabel>("Image2"), Control<QLabel>("Label23"), Control<QLabel>("Label24"),
            Control("Button4")};
}

// The caption is looked for among the labels in the same panel. Rows that are not on screen can be
// set too; the setting shows when the row appears. Each name must be in `controls`, because the
// entry is dereferenced directly.
void TOptionBar::Show(std::initializer_list<const char*> names, bool on)
{
    for (const char* name : names) {
        QWidget* control = controls.value(name);
        control->setVisible(on);
        for (QLabel* label : control->parentWidget()->findChildren<QLabel*>(Qt::FindDirectChildrenOnly))
            if (label->buddy() == control)
                label->setVisible(on);
    }
}

// Also the first step of ShowOptions(), so that nothing opened for the previous tool stays.
// `second` and `size` are hidden one by one because they lie outside the stack.
void TOptionBar::UnVisibleControl()
{
    // The focus of a hidden field would go to any other control.
    if (std::ranges::count(controls, QApplication::focusWidget()) && main.ActiveDocument())
        main.ActiveDocument()->setFocus();
    panels->setCurrentWidget(caption);
    Image3->show();
    second->hide();
    size->hide();
}

QWidget* TOptionBar::VisiblePanel() const
{
    QWidget* panel = panels->currentWidget();
    // `second` is asked first, since Panel15 is still the current row of the stack while it shows.
    return second->isVisible() ? second : panel == caption ? nullptr : panel;
}

// Gives an empty name for a tool without a row. A code should be listed once, as the first match
// wins. The table is built at the first call and kept.
static QString PanelOf(int toolcode)
{
    static const std::pair<const char*, std::vector<int>> panels[] = {
        {"Panel8", {tcMove, tcMeasure}},
        {"Panel9", {tcRoundRectSelection}},
        {"Panel10", {tcWand}},
        {"Panel11", {tcPencil, tcLine, tcEllipse, tcRoundRect, tcRectangle, tcPolygon, tcCurve}},
        {"Panel12", {tcText, tcFill, tcRichText}},
        {"Panel13",
         {tcHorizontalGradient, tcVerticalGradient, tcRectGradient, tcEllipseGradient, tcDiagonalGradient}},
        {"Panel14", {tcRectangleSelection, tcEllipseSelection, tcLasso, tcPolygonLasso, tcCurveSelection}},
        {"Panel15", {tcEraser, tcClone, tcBrush, tcLighten, tcDarken}},
        {"Panel17", {tcShapeSelection}},
        {"Panel18", {tcSmartSelection, tcRowSelection}},
        {"Panel19", {tcShrink, tcExpand}},
        {"Panel21", {tcWhiteBalance}},
        {"PanelLineEx", {tcArrowLine}},
    };
    for (const auto& [panel, codes] : panels)
        if (std::ranges::count(codes, toolcode))
            return panel;
    return {};
}

// Each Show() call settles both what appears and what disappears, so the result does not depend on
// the tool before. Calls for controls of other rows have no visible effect, as those rows stay
// hidden in the stack.
void TOptionBar::ShowOptions(int toolcode)
{
    UnVisibleControl();
    const QString panel = PanelOf(toolcode);
    if (panel.isEmpty())
        return;
    Show({"opnCK1", "MoveChkLink", "MoveChkSel"}, toolcode == tcMove);
    Show({"RulerLabel"}, toolcode == tcMeasure);
    Show({"opnCb3", "opnCorBox1", "opnEdit5", "opnEdit6"}, IsShapeTool(toolcode));
    Show({"opnCk11"}, toolcode == tcCurve);
    Show({"opnCk2"}, toolcode != tcFill);
    Show({"opnCb4", "opnEdit16", "opnCk13"}, toolcode == tcFill);
    Show({"OpnCk6"}, toolcode == tcLasso);
    Show({"opnCk10"}, toolcode == tcCurveSelection);
    Show({"Button5"}, IsOneOf(toolcode, tcRectangleSelection, tcEllipseSelection));
    Show({"opnCb6"}, toolcode == tcRowSelection);
    Show({"opnEdit14", "opnEdit15"}, toolcode == tcSmartSelection);

    if (panel == "Panel15") { // only the brush has a blend mode
        // The other tools of this row get the first mode and a disabled list. The earlier choice
        // is not remembered, so a return to the brush also starts at the first mode.
        auto* mode = Control<QComboBox>("opnCB7");
        mode->setEnabled(toolcode == tcBrush);
        if (toolcode != tcBrush)
            mode->setCurrentIndex(0);
    }
    // Shrinking and expanding share Panel19, so its captions are set anew at each change of tool.
    Control<QLabel>("Label32")->setText(toolcode == tcShrink ? "收缩区域直径:" : "膨胀区域直径:");
    Control<QLabel>("Label34")->setText(toolcode == tcShrink ? "收缩值:" : "膨胀值:");

    const bool wide = IsShapeTool(toolcode) || panel == "Panel15" ||
                      IsOneOf(toolcode, tcRoundRectSelection, tcShapeSelection, tcSmartSelection,
                              tcRowSelection, tcMeasure);
    // The help button gives its room to the rows counted as wide.
    Image3->setVisible(!wide);
    panels->setCurrentWidget(controls.value(panel));
    // No layout manages this row, so it has to take its own size before it is shown.
    second->adjustSize();
    second->setVisible(IsOneOf(toolcode, tcLighten, tcDarken));
}

// Reads the controls of hidden rows too. The tool code decides just where several rows offer the
// same setting: the selection mode, its smoothness, and the width and style of lines. Nothing is
// cached, so each call sees the present state of the controls.
TToolOptions TOptionBar::Options(int toolcode) const
{
    const auto On = [this](const char* name) { return Control<QAbstractButton>(name)->isChecked(); };
    const auto Number = [this](const char* name) { return Control<TSpinEdit>(name)->Value(); };
    const auto Item = [this](const char* name) { return Control<QComboBox>(name)->currentIndex(); };
    const auto Real = [this](const char* name) { return Control<QLineEdit>(name)->text().toDouble(); };
    const auto Color = [this](const char* name) { return Control<TColorBox>(name)->Selected(); };
    const QString panel = PanelOf(toolcode);

    TToolOptions now;
    now.ToolCode = toolcode;
    now.AutoSelectLayer = On("opnCK1");
    now.MoveLinked = On("MoveChkLink");
    now.MoveSelected = On("MoveChkSel");

    // The inner loop runs for the entry of this tool's panel alone. A tool whose panel has no
    // modes keeps the default of TToolOptions.
    for (const TModeButtons& modes : SelectionModes)
        for (int i = 0; panel == modes.Panel && i < 5; i++)
            if (On(modes.Names[i]))
                now.SelMode = TSelMode(i);
    // Panel17 has no box for this, so a shape selection gets true, as do tools of the rows that
    // are not named here.
    now.SelSmooth = panel == "Panel9"    ? On("OpnCk5")
                    : panel == "Panel10" ? On("opnCk12")
                    : panel == "Panel18" ? On("opnCk8")
                    : panel == "Panel14" ? On("OpnCk4")
                                         : true;
    now.SelCornerWidth = Number("opnEdit1");
    now.SelCornerHeight = Number("opnEdit2");
    now.SelTolerance = Number("opnEdit3");
    now.LassoByDrag = On("OpnCk6");
    now.SelCurveFollows = On("opnCk10");
    now.SearchRadius = Number("opnEdit14");
    now.SearchDifference = Number("opnEdit15");
    now.RowOrColumn = Item("opnCb6");
    const bool ratio = On("OpnRrB2");
    now.SelSize = ratio           ? TToolOptions::FixedRatio
                  : On("OpnRrb3") ? TToolOptions::FixedSize
                                  : TToolOptions::AnySize;
    now.SelWidth = Real(ratio ? "Edit1" : "Edit3");
    now.SelHeight = Real(ratio ? "Edit2" : "Edit4");
    now.SelUnit = Item("OpnCcb1");

    const bool arrows = toolcode == tcArrowLine;
    // The arrow tool has its own fields for width and style. The draw mode below has no such twin
    // and comes from Panel11 for arrows too.
    now.LineWidth = Number(arrows ? "SpinEdit2" : "opnEdit4");
    now.PenStyle = GetPenStyle(Item(arrows ? "ComboBox1" : "opnCb1"));
    now.DrawMode = Item("opnCb2");
    now.PenMode = GetPenMode(now.DrawMode);
    now.FillStyle = GetFillMode(Item("opnCb3"));
    now.FillColor = Color("opnCorBox1");
    now.CornerWidth = Number("opnEdit5");
    now.CornerHeight = Number("opnEdit6");
    now.Smooth = On("opnCK9");
    now.CurveFollows = On("opnCk11");
    now.StartArrow = On("CheckBox1");
    now.StartArrowSolid = On("CheckBox2");
    now.EndArrow = On("CheckBox3");
    now.EndArrowSolid = On("CheckBox4");
    // The fields have no limits of their own; a head of this size is larger than any picture.
    const auto Head = [&](const char* name) { return std::clamp(Number(name), -100'000, 100'000); };
    now.StartArrowWidth = Head("SpinEdit3");
    now.StartArrowHeight = Head("SpinEdit4");
    now.EndArrowWidth = Head("SpinEdit5");
    now.EndArrowHeight = Head("SpinEdit6");

    now.EditClickedText = On("opnCk2");
    now.FillToolStyle = GetFillMode(Item("opnCb4"));
    now.FillTolerance = Number("opnEdit16");
    now.FillSmooth = On("opnCk13");
    now.Gradient = Gradient;
    now.GradientReversed = On("OpnCk3");

    // File and name come from the member, while the size comes from the fields, where the user may
    // have changed it.
    now.BrushFile = Brush.File;
    now.BrushName = Brush.Name;
    now.BrushWidth = Number("opnEdit12");
    now.BrushHeight = Number("opnEdit13");
    now.BrushSpacing = Number("OpnEdit8");
    now.BrushMode = Item("opnCB7");
    now.BrushOpacity = Number("OpnEdit9");
    now.BrushRotates = On("opnCk16");
    now.BrushAngle = controls.value("opnCb8")->property("Tag").toInt();
    now.BrushAngleText = Control<QComboBox>("opnCb8")->currentText();

    now.LightByPercent = On("opnRb10");
    now.LightPercent = Number("opnEdit10");
    now.LightValue = Number("opnEdit11");
    now.PinchSize = Number("opnEdit17");
    now.PinchValue = Number("opnEdit18");
    now.PinchBest = On("opnCk15");
    now.PinchSharpEdge = On("opnCk14");
    now.ShapeFile = ShapeFile;
    // The radio buttons exclude each other, so 2 stands for the third one, to which ColorBox1
    // belongs.
    now.BalanceKind = On("RadioButton1") ? 0 : On("RadioButton2") ? 1 : 2;
    now.BalanceColor = Color("ColorBox1");
    return now;
}
}
