/*
 * Offers named colours in a drop-down list, with item 0 kept for a colour of the user's own. Each
 * item carries its colour as data, and SetSelected looks up the item for a given colour or puts
 * the colour into item 0. A choice by the user goes through Choose, which may open the colour
 * dialog first and then emits Chosen.
 */
#include "ui/color_box.h"

#include "ui/color_dialog.h"
#include "ui/color_swatch.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPalette>
#include <QWheelEvent>

struct TNamedColor
{
    const char* Name;
    TColor Color;
};

// Red is in the lowest byte and blue in the highest: 0x0000FF is red, 0xFF0000 blue.
constexpr TNamedColor FixedColors[] = {
    {"黑色", 0x000000},   {"栗色", 0x000080},   {"绿色", 0x008000},   {"橄榄色", 0x008080},
    {"海蓝色", 0x800000}, {"紫色", 0x800080},   {"蓝绿色", 0x808000}, {"灰色", 0x808080},
    {"银灰色", 0xC0C0C0}, {"红色", 0x0000FF},   {"浅绿色", 0x00FF00}, {"黄色", 0x00FFFF},
    {"蓝色", 0xFF0000},   {"紫红色", 0xFF00FF}, {"浅蓝色", 0xFFFF00}, {"白色", 0xFFFFFF},
    {"灰绿色", 0xC0DCC0}, {"天蓝色", 0xF0CAA6}, {"奶油色", 0xF0FBFF}, {"中间灰", 0xA4A0A0},
};

struct TSystemColor
{
    const char* Name;
    QPalette::ColorRole Role;
};

// QPalette has fewer roles than there are names here, so several names share a role and hence a
// colour.
constexpr TSystemColor SystemColors[] = {
    {"默认", QPalette::WindowText},
    {"活动边框色", QPalette::Mid},
    {"活动窗口标题色", QPalette::Highlight},
    {"程序工作区背景色", QPalette::Mid},
    {"桌面背景色", QPalette::Dark},
    {"按钮底色", QPalette::Button},
    {"按钮突出显示色", QPalette::Light},
    {"按钮阴影色", QPalette::Dark},
    {"按钮文字色", QPalette::ButtonText},
    {"标题文字色", QPalette::HighlightedText},
    {"活动标题斜面色", QPalette::Highlight},
    {"非活动标题斜面色", QPalette::Midlight},
    {"灰暗文字色", QPalette::Dark},
    {"高亮背景色", QPalette::Highlight},
    {"高亮文字色", QPalette::HighlightedText},
    {"Hot Light", QPalette::Link},
    {"非活动边框色", QPalette::Midlight},
    {"非活动窗口标题色", QPalette::Window},
    {"非活动窗口标题文字色", QPalette::WindowText},
    {"提示信息背景色", QPalette::ToolTipBase},
    {"提示信息文字色", QPalette::ToolTipText},
    {"菜单背景色", QPalette::Base},
    {"菜单栏色", QPalette::Window},
    {"高亮菜单色", QPalette::Highlight},
    {"菜单文字色", QPalette::Text},
    {"滚动条色", QPalette::Button},
    {"按钮暗阴影色", QPalette::Shadow},
    {"按钮亮阴影色", QPalette::Midlight},
    {"窗口背景色", QPalette::Base},
    {"窗口框架色", QPalette::Shadow},
    {"窗口文字色", QPalette::Text},
};

static QIcon Sample(TColor color)
{
    QPixmap picture(24, 14);
    picture.fill(QColorOf(color));
    QPainter painter(&picture);
    painter.setPen(Qt::darkGray);
    // The one pixel pen makes the frame a pixel larger than the given size, so 23 by 13 fills the
    // 24 by 14 picture exactly.
    painter.drawRect(0, 0, 23, 13);
    return picture;
}

TColorBox::TColorBox(QWidget* parent, bool systemcolors) : QComboBox(parent)
{
    setIconSize({24, 14});
    setMaxVisibleItems(16);
    addItem(Sample(selected), QStringLiteral("自定义..."), selected);
    for (const TNamedColor& named : FixedColors)
        addItem(Sample(named.Color), QString::fromUtf8(named.Name), named.Color);
    if (systemcolors)
        for (const TSystemColor& named : SystemColors) {
            // The palette is read once, here; a later change of palette does not alter the items.
            const TColor color = ColorOf(QGuiApplication::palette().color(named.Role));
            addItem(Sample(color), QString::fromUtf8(named.Name), color);
        }
    setCurrentIndex(1);
    connect(this, &QComboBox::activated, this, &TColorBox::Choose);
}

void TColorBox::SetSelected(TColor color)
{
    selected = color;
    // Keeps the name the user picked. The second and fourth system colours both use Mid, and a
    // search from the top would jump from the later to the earlier.
    if (currentIndex() > 0 && currentData() == color) // one colour may have several names
        return;
    for (int i = 1; i < count(); i++)
        if (itemData(i) == color) {
            setCurrentIndex(i);
            return;
        }
    setItemIcon(0, Sample(color));
    setItemData(0, color);
    setCurrentIndex(0);
}

// Stops before the item that opens the colour dialog.
void TColorBox::wheelEvent(QWheelEvent* event)
{
    if (currentIndex() > 1 || event->angleDelta().y() < 0)
        QComboBox::wheelEvent(event);
}

void TColorBox::Choose(int index)
{
    // The dialog starts with the previous colour. On cancel the list already shows item 0, so
    // SetSelected moves it back to an item with the old colour. If the user picks pure red in the
    // dialog, SetSelected finds item 10 and the list shows that name.
    TColor color = index == 0 ? selected : itemData(index).toInt();
    if (index == 0 && !ChooseColor(window(), color)) {
        SetSelected(selected);
        return;
    }
    SetSelected(color);
    emit Chosen();
}
