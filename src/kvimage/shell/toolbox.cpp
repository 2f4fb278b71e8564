/*
 * Builds the toolbox and keeps the chosen tool, its button and the option bar in step. The Tools
 * table drives this: MakeButtons turns its rows into buttons and menus, and a chosen tool goes
 * through SetToolCode, which finishes the previous tool, presses the button, shows the options and
 * then the tips. These steps share the map from tool code to button, in which several codes may
 * lead to the same button. The two colour swatches also live here and pass their colours on to the
 * option bar, the colour table and the document's background.
 */
#include "shell/toolbox.h"

#include "docwindow/document_window.h"
#include "docwindow/tool_codes.h"
#include "shell/color_table.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "shell/tips.h"
#include "ui/color_box.h"
#include "ui/color_dialog.h"
#include "ui/color_swatch.h"
#include "ui/controls.h"
#include "ui/icons.h"

#include <QGridLayout>
#include <QMenu>
#include <QMouseEvent>
#include <QScreen>
#include <QScrollArea>

namespace kvimage
{
constexpr int LowScreen = 700; // below it the logo gives way to the tools

// One row per tool. Group points to the TTools field that remembers the last choice within a
// family, and Index is the value stored there: choosing tcEllipse sets DrawShapeIndex to 3. A null
// Group stores nothing.
struct TToolButton
{
    TToolCode Code;
    const char *Button, *Icon, *Hint;
    const char* Status;
    uint8_t TTools::*Group = nullptr;
    uint8_t Index = 0;
};

static constexpr const char* GradientStatus = "按住Shift键可画正方渐变区域";
static constexpr const char* TextStatus = "点击鼠标创建文字层，在图层列表窗口双击文字层可编辑文字层";

// In the order of the toolbox, left to right. Tools without a button of their own follow at the end.
static constexpr TToolButton Tools[] = {
    {tcRectangleSelection, "SpeedButton1", "select-rect", "矩形选取工具 (M)",
     "按住Shift键画正方形选区、Alt键以点击处为中心点、Ctrl键加选区", &TTools::SelShapeIndex, 0},
    {tcMove, "SpeedButton2", "move", "拖动工具 (V)",
     "拖动鼠标可以拖动图层或选区,按住Ctrl健可自动选取鼠标点击处所在的图层"},
    {tcRoundRectSelection, "SpeedButton21", "select-round-rect", "圆角矩形选取工具 (M)",
     "按住Shift键画正圆角矩形选区、Alt键以点击处为中心点、Ctrl键加选区", &TTools::SelShapeIndex, 1},
    {tcEllipseSelection, "SpeedButton22", "select-ellipse", "椭圆选取工具 (M)",
     "按住Shift键画正圆形选区、Alt键以点击处为圆心、Ctrl键加选区", &TTools::SelShapeIndex, 2},
    {tcLasso, "SpeedButton4", "lasso", "任意形状选取工具（套索工具） (L)", "按住Alt键减选区、Ctrl键加选区",
     &TTools::LassoIndex, 0},
    {tcRowSelection, "SpeedButton26", "select-line", "单行或单列选取工具",
     "点击鼠标开始绘制选区，双击鼠标完成选区。"},
    {tcPolygonLasso, "SpeedButton23", "lasso-polygon", "多边形选取工具（多边形套索工具） (L)",
     "单击鼠标开始选取，双击鼠标完成选区，按住Alt键减选区、Ctrl键加选区", &TTools::LassoIndex, 1},
    {tcSmartSelection, "SpeedButton25", "lasso-smart", "智能选取工具 (L)",
     "点击鼠标开始绘制选区，双击鼠标完成选区。", &TTools::LassoIndex, 2},
    {tcCurveSelection, "SpeedButton27", "select-curve", "曲线形选取工具 (P)",
     "单击鼠标开始选取，双击鼠标完成选区，按住Alt键减去曲线节点、Ctrl键插入曲线节点"},
    {tcWand, "SpeedButton3", "wand", "相同或相近的相邻颜色像素选取工具（魔术棒） (W)",
     "点击鼠标选择指针处颜色相近的范围，按住Alt键减选区、Ctrl键加选区"},
    {tcShapeSelection, "SpeedButton24", "select-shape", "自定义形状选取工具 (M)",
     "在绘图工具选项区选择适当的图形,然后拖动鼠标绘制选区,按住Shift键可保持图形长宽比",
     &TTools::SelShapeIndex, 3},
    {tcPencil, "SpeedButton6", "pencil", "铅笔 (N)", "", &TTools::DrawShapeIndex, 0},
    {tcEllipse, "SpeedButton7", "ellipse", "椭圆 (N)", "按住Shift键画正圆", &TTools::DrawShapeIndex, 3},
    {tcLine, "SpeedButton5", "line", "直线 (N)", "按住Shift键可画水平、垂直或45度斜线",
     &TTools::DrawShapeIndex, 1},
    {tcRectangle, "SpeedButton9", "rect", "矩形 (N)", "按住Shift键画正方形", &TTools::DrawShapeIndex, 5},
    {tcRoundRect, "SpeedButton8", "round-rect", "圆角矩形 (N)", "按住Shift键画正圆角矩形",
     &TTools::DrawShapeIndex, 4},
    {tcPolygon, "SpeedButton10", "polygon", "任意多边形 (N)", "拖动鼠标开始绘制，双击鼠标完成绘制。",
     &TTools::DrawShapeIndex, 6},
    {tcText, "SpeedButton11", "text", "文字 (T)", TextStatus},
    {tcCurve, "SpeedButton17", "curve", "曲线 (N)", "点击鼠标开画曲线，双击鼠标完成曲线。",
     &TTools::DrawShapeIndex, 2},
    {tcEraser, "SpeedButton12", "eraser", "橡皮 (E)", ""},
    {tcFill, "SpeedButton13", "fill", "填充工具 (K)", ""},
    {tcHorizontalGradient, "SpeedButton14", "gradient-17", "横向渐变工具 (G)", GradientStatus,
     &TTools::GradientIndex, 0},
    {tcPicker, "SpeedButton15", "picker", "颜色拾取 (I)", "按住Alt键的同时点击鼠标可以定义背景色"},
    {tcBrush, "SpeedButton18", "brush", "画笔工具 (B)", ""},
    {tcZoom, "SpeedButton28", "zoom", "视图缩放工具 (Z)",
     "点击鼠标放大视图,按住Alt键同时点击鼠标将缩小视图。"},
    {tcClone, "SpeedButton16", "clone", "复写笔 (S)", "按住Alt键的同时点击鼠标定义开始复制的点"},
    {tcLighten, "SpeedButton19", "lighten", "变亮 (O)", ""},
    {tcDarken, "SpeedButton20", "darken", "变暗 (O)", ""},
    {tcShrink, "SpeedButton29", "shrink", "收缩", ""},
    {tcExpand, "SpeedButton30", "expand", "膨胀", ""},
    {tcRedEye, "SpeedButton32", "red-eye", "消除红眼工具", "点击并拖动鼠标定义眼睛区域"},
    {tcWhiteBalance, "SpeedButton33", "white-balance", "白平衡、颜色平衡（偏色修正）", ""},
    {tcPatch, "SpeedButton34", "patch", "修补工具 (J)", "点击并拖动鼠标拖动选区位置进行修补"},
    {tcMeasure, "SpeedButton31", "measure", "测量工具 (U)", "点击并拖动鼠标测量图像。"},

    {tcVerticalGradient, "", "gradient-22", "纵向渐变工具 (G)", GradientStatus, &TTools::GradientIndex, 1},
    {tcRectGradient, "", "gradient-23", "矩形渐变工具 (G)", GradientStatus, &TTools::GradientIndex, 2},
    {tcEllipseGradient, "", "gradient-24", "椭圆渐变工具 (G)", "按住Shift键可画正圆渐变区域",
     &TTools::GradientIndex, 3},
    {tcDiagonalGradient, "", "gradient-27", "斜向渐变工具 (G)",
     "拖动鼠标画直线决定倾斜角度，按住Shift键可画水平、垂直或45度角渐变", &TTools::GradientIndex, 4},
    {tcRichText, "", "text", "文字 (T)", TextStatus},
    {tcArrowLine, "", "line", "直线 (N)", "按住Shift键可画水平、垂直或45度斜线", &TTools::DrawShapeIndex, 1},
};

// Returns null for codes without a row, such as tcNone; SetToolCode relies on that to tell
// temporary states from tools.
static const TToolButton* FindTool(int code)
{
    const auto row = std::find_if(std::begin(Tools), std::end(Tools),
                                  [code](const TToolButton& t) { return t.Code == code; });
    return row == std::end(Tools) ? nullptr : row;
}

// Buttons that open a menu of tools.
struct TVariants
{
    int Button; // its first tool
    const char* Menu;
    std::initializer_list<std::pair<int, const char*>> Items; // tool and caption; null for the tool's hint
};
// Each Button needs a row with a button of its own in Tools, and each item needs a row there,
// because MakeButtons uses both lookups unchecked.
static const TVariants Variants[] = {
    {tcLine, "PopupMenuLine", {{tcLine, "普通直线"}, {tcArrowLine, "带箭头的直线"}}},
    {tcText,
     "PopupMenu5",
     {{tcText, "文字使用同一种字体，多种排列方式..."}, {tcRichText, "不同文字可以设置不同的字体、大小..."}}},
    {tcHorizontalGradient,
     "PopupMenu3",
     {{tcHorizontalGradient, nullptr},
      {tcVerticalGradient, nullptr},
      {tcRectGradient, nullptr},
      {tcEllipseGradient, nullptr},
      {tcDiagonalGradient, nullptr}}},
};

// Low screens need more columns to show all tools and both colours.
static int ToolColumns(const QScreen& screen)
{
    const int height = screen.availableSize().height();
    // A usable height of 768 gives two columns, 680 three and 560 four.
    return height >= LowScreen ? 2 : height >= 600 ? 3 : 4;
}

TTools::TTools(TForm1& main) : TPaletteWindow(&main, "TTools", "工具箱", Qt::LeftDockWidgetArea), main(main)
{
    auto* body = new QWidget(this);
    auto* column = new QVBoxLayout(body);
    column->setContentsMargins(3, 2, 3, 2);
    column->setSpacing(4);
    auto* logo = Named(new QLabel(body), "Panel2");
    logo->setPixmap(Icon("kvimage").pixmap(24));
    // Measured on the whole screen, while ToolColumns takes the height without task bars: at 720
    // pixels with a 40 pixel bar the logo stays, but there are three columns.
    logo->setVisible(screen()->size().height() >= LowScreen);
    column->addWidget(logo, 0, Qt::AlignHCenter);
    auto* panel = Named(new QWidget(body), "Panel1");
    MakeButtons(panel);
    column->addWidget(panel);
    // Three or more columns leave enough width to put the phone button beside the colours instead
    // of below them, which saves height.
    const bool wide = ToolColumns(*screen()) > 2;
    auto* const foot = new QBoxLayout(wide ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom);
    column->addLayout(foot);
    foot->addWidget(MakeColors(body), 0, Qt::AlignCenter);
    auto* phone = IconButton(body, "SpeedButton38", "获取手机中的图像或者将当前图像发送到手机", Icon("phone"),
                             {32, 32});
    // Not attached: it also works while the options hide the tool bar's button.
    connect(phone, &QAbstractButton::clicked, this, [&main] { RunHandler(main, *main.Item("ToolButton5")); });
    foot->addWidget(phone, 0, Qt::AlignCenter);

    // A low window cuts the toolbox off; the mouse wheel scrolls to the rest.
    auto* view = new QScrollArea(this);
    view->setFrameShape(QFrame::NoFrame);
    view->setFocusPolicy(Qt::NoFocus);
    view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->setWidget(body);
    setWidget(view);
    // The view shows no horizontal scroll bar, so the dock is held at the body's full width. The
    // body must be filled before its size hint is read.
    setFixedWidth(body->sizeHint().width());
}

// Lets a drag on a free spot move the toolbox, as one on its title does.
bool TTools::event(QEvent* event)
{
    // Mouse events are replayed as if they fell on the title bar, where a dock widget starts its
    // drag. With the title's bottom at 20, a press at y = 300 gives totitle -280 and arrives at y
    // = 20; a press on the title itself gives 0.
    const bool pressed = event->type() == QEvent::MouseButtonPress;
    if (!pressed && event->type() != QEvent::MouseMove && event->type() != QEvent::MouseButtonRelease)
        return TPaletteWindow::event(event);
    const auto& mouse = static_cast<QMouseEvent&>(*event);
    const QRect title = titleBarWidget()->geometry();
    // Fixed at the press and reused for moves and the release, so the whole drag is shifted by the
    // same distance.
    if (pressed)
        totitle = std::min(0, title.bottom() - int(mouse.position().y()));
    const QPointF way(0, totitle);
    QMouseEvent ontitle(event->type(), mouse.position() + way, mouse.globalPosition() + way, mouse.button(),
                        mouse.buttons(), mouse.modifiers());
    const bool taken = TPaletteWindow::event(&ontitle);
    // The base class saw only the substitute, so its accepted state has to be carried back.
    event->setAccepted(ontitle.isAccepted());
    return taken;
}

void TTools::MakeButtons(QWidget* panel)
{
    auto* grid = new QGridLayout(panel);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(0);
    const int columns = ToolColumns(*screen());
    int place = 0;
    for (const TToolButton& tool : Tools) {
        // The first row without a button name ends the loop, so rows with buttons must all come
        // before it.
        if (!*tool.Button)
            break;
        auto* button = IconButton(panel, tool.Button, tool.Hint, Icon(tool.Icon));
        button->setFixedSize(26, 25);
        button->setCheckable(true);
        button->setProperty("Tag", tool.Code);
        button->setEnabled(HasTool(tool.Code));
        // With three columns, place 7 lands in row 2, column 1, counted from 0.
        grid->addWidget(button, place / columns, place % columns);
        buttons.insert(tool.Code, button);
        place++;
        connect(button, &QToolButton::clicked, this, [this, button] { Click(button); });
    }
    for (const TVariants& variants : Variants) {
        QToolButton* button = buttons.value(variants.Button);
        auto* menu = Named(new QMenu(button), variants.Menu);
        for (const auto& [code, caption] : variants.Items) {
            const TToolButton* tool = FindTool(code);
            if (caption && !menu->isEmpty())
                menu->addSeparator();
            QAction* item = menu->addAction(Icon(tool->Icon), caption ? caption : tool->Hint);
            item->setEnabled(HasTool(code));
            connect(item, &QAction::triggered, this, [this, code = code] { SetToolCode(code); });
            // Codes such as tcRichText have no button, so they are mapped to the one that owns the
            // menu; Press then lowers it for them too.
            buttons.insert(code, button);
        }
    }
    // Until then a click on it only opens the menu: tcNone has no entry in the map, so Press
    // lowers no button.
    buttons.value(tcHorizontalGradient)->setProperty("Tag", tcNone); // no gradient is chosen yet
}

// A click by the user: a second one lets the tool go.
void TTools::Click(QToolButton* button)
{
    // Qt toggles a checkable button before it emits clicked, so isChecked() tells the new state:
    // true means the tool was just taken up, false that it was clicked again. Buttons with a menu
    // do not toggle off, because Press sets their state anew.
    const int code = button->property("Tag").toInt();
    if (auto* menu = button->findChild<QMenu*>()) {
        // The tool is in use at once; its options appear after a choice from the menu.
        BeforeDraw();
        Press(code);
        menu->popup(button->mapToGlobal(QPoint(button->width(), button->height())));
    } else if (button->isChecked()) {
        SetToolCode(code);
    } else {
        toolcode = tcNone;
    }
}

void TTools::Press(int code)
{
    toolcode = code;
    // Compares buttons, not codes, as several codes share one button. A code without an entry
    // yields null, which raises them all.
    for (QToolButton* button : std::as_const(buttons))
        button->setChecked(button == buttons.value(code));
}

// Finishes what the last tool left open.
void TTools::BeforeDraw()
{
    if (TForm2* document = main.ActiveDocument()) {
        document->FinishTool();
        document->clearmvsh();
    }
}

void TTools::SetToolCode(int code)
{
    const TToolButton* tool = FindTool(code);
    // Raises the buttons; tcNone then also takes the early return below, so options and tips stay
    // as they are.
    if (code == tcNone)
        Press(code);
    if (!tool) { // a temporary state of the tool whose button is down
        toolcode = code;
        return;
    }
    // The previous tool is finished while toolcode still holds its code, before Press replaces it.
    BeforeDraw();
    Press(code);
    // The gradients share one button. It takes on the chosen one's icon, hint and tag, so the next
    // click on it presses the same gradient again.
    if (tool->Group == &TTools::GradientIndex) {
        QToolButton* button = buttons.value(code);
        button->setIcon(Icon(tool->Icon));
        button->setToolTip(tool->Hint);
        button->setStatusTip(tool->Hint);
        button->setProperty("Tag", code);
    }
    main.OptionBar().ShowOptions(code);
    PrepareOptions(code);
    if (tool->Group)
        this->*tool->Group = tool->Index;
    ShowToolTips(main, code);
    // White balance has an empty status in the table; its hint comes from the option bar.
    main.SetStatus(2, code == tcWhiteBalance ? main.OptionBar().BalanceHint() : tool->Status);
}

void TTools::PrepareOptions(int code)
{
    TOptionBar& options = main.OptionBar();
    if (IsShapeTool(code))
        options.SetFillColor(ForeColor());
    // The eraser takes over the spacing in fold1, or 5 while that is -1. If the brush was chosen
    // with a spacing of 12, fold1 becomes 12 and an eraser chosen next starts with 12.
    if (code == tcEraser)
        options.SetBrushSpacing(fold1 == -1 ? 5 : fold1);
    if (IsOneOf(code, tcEraser, tcBrush))
        fold1 = options.Options(code).BrushSpacing;
}

// The two colours

QWidget* TTools::MakeColors(QWidget* parent)
{
    auto* panel = Named(new QWidget(parent), "Panel3");
    panel->setFixedSize(50, 50);
    // Created first so that the foreground swatch lies on top where the two overlap, a square of
    // 12 pixels from 19 to 30.
    BkCor = Named(new TPBColor(panel, clWhite), "BkCor", "鼠标点击此处可以设置背景色");
    BkCor->setGeometry(19, 19, 28, 28);
    FrCor = Named(new TPBColor(panel, clBlack), "FrCor", "鼠标点击此处可以设置前景色");
    FrCor->setGeometry(3, 3, 28, 28);
    connect(FrCor, &TPBColor::Clicked, this, &TTools::FrCorPanelClick);
    connect(BkCor, &TPBColor::Clicked, this, &TTools::BkCorPanelClick);
    return panel;
}

TColor TTools::ForeColor() const
{
    return FrCor->SelColor();
}
TColor TTools::BackColor() const
{
    return BkCor->SelColor();
}
void TTools::SetForeColor(TColor color)
{
    FrCor->SetSelColor(color);
}
void TTools::SetBackColor(TColor color)
{
    BkCor->SetSelColor(color);
    TForm2* const document = main.ActiveDocument();
    // The swatch has changed by now; the canvas follows only if BackType is not 0 and the colour
    // is new.
    if (!document || document->qzImg->BackType == 0 || document->qzImg->backColor == color)
        return;
    const TBitmap before = document->qzImg->ShowBmp;
    document->qzImg->backColor = color;
    document->RefreshAll();
    if (document->qzImg->ShowBmp.View() != before.View()) // the layers may cover the background
        document->docchanged = true;
}

void TTools::SwapColors()
{
    const TColor fore = ForeColor();
    SetForeColor(BackColor());
    SetBackColor(fore);
}

void TTools::FrCorPanelClick()
{
    TColor color = ForeColor();
    // exchange returns the old flag, so the table's first 16 custom colours are set on the first
    // click only.
    if (!std::exchange(customcolors, true))
        SetCustomColors(std::span(main.ColorTable().CustomCors).first<16>());
    if (!ChooseColor(&main, color))
        return;
    SetForeColor(color);
    main.OptionBar().SetFillColor(color);
    main.ColorTable().Select(color);
    main.ColorTable().AddCustomColor(color);
}

void TTools::BkCorPanelClick()
{
    TColor color = BackColor();
    const bool chosen = ChooseColor(&main, color);
    SetBackColor(color); // even after Cancel, a coloured background takes the colour of the swatch
    // Covers BackType 0, where SetBackColor leaves the document's colour alone. Assigning it
    // before that call would make the colours equal there and skip the redraw.
    if (TForm2* document = main.ActiveDocument(); document && chosen)
        document->qzImg->backColor = color;
}
}
