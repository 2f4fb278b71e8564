/*
 * Changes a few parts of the Fusion style and passes everything else on to QProxyStyle. Title bars
 * and window frames take their colour from FrameColor, so both change together when a window
 * becomes active. Title bars are painted here completely, but the places of their parts still come
 * from subControlRect.
 */
#include "ui/flat_style.h"

#include "ui/icons.h"

#include <QLabel>
#include <QPainter>
#include <QStyleOption>

static QColor FrameColor(const QStyleOption& option)
{
    return option.state & QStyle::State_Active ? QColor(0x2F, 0x80, 0xD0) : QColor(0xDC, 0xE1, 0xE6);
}

// The sign of a title bar's button, 9 pixels wide around the painter's origin.
static void DrawSign(QPainter& painter, QStyle::SubControl button)
{
    if (button == QStyle::SC_TitleBarCloseButton) {
        painter.drawLine(-4, -4, 4, 4);
        painter.drawLine(-4, 4, 4, -4);
    } else if (button == QStyle::SC_TitleBarMinButton) {
        painter.drawLine(-4, 0, 4, 0);
    } else if (button == QStyle::SC_TitleBarMaxButton) {
        painter.drawRect(-4, -4, 8, 8);
    } else {
        // The sign for restoring: a square in front, and the visible edges of a second one that
        // lies 2 pixels higher and further right.
        painter.drawRect(-4, -2, 6, 6);
        painter.drawPolyline(QPolygon({{-2, -2}, {-2, -4}, {4, -4}, {4, 2}, {2, 2}}));
    }
}

void TFlatStyle::polish(QWidget* widget)
{
    // Only labels that still guess their format are changed. One that was set to rich text before
    // it is polished, as Formatted does, keeps its links.
    if (auto* const label = qobject_cast<QLabel*>(widget); label && label->textFormat() == Qt::AutoText)
        label->setTextFormat(Qt::PlainText);
    QProxyStyle::polish(widget);
}

// Shortens the folders of a path first, so that the name of the file stays readable.
static QString ShortTitle(const QString& title, const QFontMetrics& font, int width)
{
    // A title without a slash is all name, and its folder part is empty.
    const QString name = title.mid(title.lastIndexOf('/') + 1);
    // The folders get the width that the name leaves. When the name alone is too wide that is 0,
    // and the last call shortens the name as well.
    const QString folder = font.elidedText(title.chopped(name.size()), Qt::ElideMiddle,
                                           std::max(0, width - font.horizontalAdvance(name)));
    return font.elidedText(folder + name, Qt::ElideMiddle, width);
}

QSize TFlatStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                                   const QWidget* widget) const
{
    QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
    // A caption 100 pixels wide gets a button of at least 120.
    if (type == CT_PushButton) // Fusion lets a long caption touch the frame
        size.setWidth(std::max(size.width(), contents.width() + 20));
    return size;
}

void TFlatStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                    QPainter* painter, const QWidget* widget) const
{
    // The cast gives null when the option is of another kind, and then the base style draws the
    // control.
    const auto* bar = qstyleoption_cast<const QStyleOptionTitleBar*>(option);
    if (control != CC_TitleBar || !bar)
        return QProxyStyle::drawComplexControl(control, option, painter, widget);
    const auto place = [&](SubControl part) { return subControlRect(control, bar, part, widget); };
    // The pen, brush and origin belong to the caller's painter, so they are put back at the end.
    painter->save();
    painter->fillRect(bar->rect, FrameColor(*bar));
    painter->setPen(bar->state & State_Active ? QColor(Qt::white) : QColor(0x55, 0x5F, 0x69));
    painter->setBrush(Qt::NoBrush);
    bar->icon.paint(painter, place(SC_TitleBarSysMenu));
    // Leaves a gap after the icon and a slightly wider one before the buttons.
    const QRect label = place(SC_TitleBarLabel).adjusted(4, 0, -6, 0);
    // The option's text has lost its end, where a path has the name of its file. Qt takes "[*]" in a name for
    // its mark of a changed window unless it stands twice.
    const QString title = widget ? widget->windowTitle().replace("[*][*]", "[*]") : bar->text;
    painter->drawText(label, Qt::AlignVCenter | Qt::TextSingleLine,
                      ShortTitle(title, painter->fontMetrics(), label.width()));
    for (const SubControl button :
         {SC_TitleBarMinButton, SC_TitleBarNormalButton, SC_TitleBarMaxButton, SC_TitleBarCloseButton}) {
        const QRect box = place(button);
        // An invalid rectangle means that this bar does not have the button. A minimized window
        // gets no sign for minimizing.
        if (!box.isValid() || (button == SC_TitleBarMinButton && bar->titleBarState & Qt::WindowMinimized))
            continue;
        // Only the button under the mouse or being pressed gets a darker ground, drawn before its
        // sign so that the sign stays visible.
        if (bar->activeSubControls & button && bar->state & (State_MouseOver | State_Sunken))
            painter->fillRect(box, FrameColor(*bar).darker(118));
        // DrawSign works around the origin. The shift is undone after each button, or the next one
        // would be drawn away from its box.
        painter->translate(box.center());
        DrawSign(*painter, button);
        painter->translate(-box.center());
    }
    painter->restore();
}

void TFlatStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                               const QWidget* widget) const
{
    if (element != PE_FrameWindow)
        return QProxyStyle::drawPrimitive(element, option, painter, widget);
    painter->save();
    painter->setPen(FrameColor(*option));
    painter->setBrush(Qt::NoBrush);
    // A pen one pixel wide draws the right and bottom edges just outside the given size. With 1
    // taken off, a frame for 100 x 50 covers exactly 100 x 50 pixels and is not clipped.
    painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
    painter->restore();
}

// Our own icons for message boxes and the file dialog.
QIcon TFlatStyle::standardIcon(StandardPixmap which, const QStyleOption* option, const QWidget* widget) const
{
    static const QHash<int, QString> names{
        {SP_MessageBoxInformation, "message-information"},
        {SP_MessageBoxQuestion, "message-question"},
        {SP_MessageBoxWarning, "message-warning"},
        {SP_MessageBoxCritical, "message-error"},
        {SP_ArrowBack, "go-back"},
        {SP_ArrowForward, "go-forward"},
        {SP_FileDialogToParent, "go-up"},
        {SP_FileDialogNewFolder, "folder-new"},
        {SP_FileDialogListView, "view-list"},
        {SP_FileDialogDetailedView, "view-details"},
        {SP_ComputerIcon, "screen"},
        {SP_DirHomeIcon, "home"},
        {SP_DirIcon, "folder"},
        {SP_FileIcon, "file"},
    };
    // Pictures without an entry come from the base style.
    return names.contains(which) ? Icon(names[which]) : QProxyStyle::standardIcon(which, option, widget);
}
