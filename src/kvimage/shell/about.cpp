/*
 * Builds one fixed-size dialog for two uses: with a parent it is the About window with a close
 * button, without one a splash screen. As a splash screen it gets its progress text through
 * ShowStep, which lays out and paints without waiting for the event loop. The key handlers share
 * the string ky: a press extends and compares it, and letting go of a modifier empties it.
 */
#include "shell/about.h"

#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/ask_text.h"
#include "ui/controls.h"
#include "ui/formatted_text.h"
#include "ui/icons.h"
#include "ui/message.h"
#include "ui/web.h"

#include <QFormLayout>
#include <QGridLayout>
#include <QKeyEvent>
#include <QPainter>

namespace kvimage
{
// Compared for equality, so a further modifier such as Shift breaks the match.
constexpr Qt::KeyboardModifiers CodeKeys = Qt::ControlModifier | Qt::AltModifier;

// Mail and web site appear only when they are set.
static QLayout* MakerLines(QWidget* window)
{
    auto* lines = new QFormLayout;
    lines->setSpacing(6);
    // Adds a row unless its text is empty. The text is escaped because the label reads HTML; the
    // href is a mere token, and a click calls `open`.
    const auto AddLink = [&](const char* caption, const char* name, const QString& text, auto open) {
        if (text.isEmpty())
            return;
        QLabel* const link = Formatted(window, name, "<a href='open'>" + text.toHtmlEscaped() + "</a>");
        QObject::connect(link, &QLabel::linkActivated, window, open);
        lines->addRow(caption, link);
    };
    lines->addRow("作者:", Text(window, "Label6", "Korvane软件"));
    AddLink("作者信箱:", "Label8", WebMail(), [window] { OpenMail(window); });
    // value(0) gives an empty string for an empty list, which leaves the row out.
    AddLink("软件主页:", "Label12", WebHosts().value(0), [window] { OpenWebPage(window, "/"); });
    return lines;
}

TForm31::TForm31(QWidget* main) : QDialog(main, main ? Qt::Dialog : Qt::SplashScreen)
{
    setObjectName("TForm31");
    setWindowTitle("关于 Korvane图像处理系统");
    setFixedSize(462, 269);

    auto* logo = Named(new QLabel(this), "Image1");
    logo->setPixmap(Icon("kvimage").pixmap(88));
    auto* name = Formatted(this, {},
                           "<p style='font-size: 24px; font-weight: 600'>Korvane图像处理系统</p>"
                           "<p style='font-size: 14px'>简体中文版 &nbsp; 版本: <b>7.8</b></p>");
    Label13 = Text(this, "Label13", {});
    auto* close = Button(this, "Label14", "关闭(&C)");
    close->setVisible(main);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);

    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(40, 24, 24, 20);
    grid->setHorizontalSpacing(20);
    grid->addWidget(logo, 0, 0);
    grid->addWidget(name, 0, 1);
    grid->addLayout(MakerLines(this), 1, 1);
    // The label shares its row with the close button and spans both columns, so that a long step
    // text has room.
    grid->addWidget(Label13, 2, 0, 1, 2, Qt::AlignLeft);
    grid->addWidget(close, 2, 1, Qt::AlignRight);
    grid->setRowStretch(0, 1);
    grid->setColumnStretch(1, 1);
}

void TForm31::ShowStep(const QString& text)
{
    Label13->setText(text);
    // Gives the label its size for the new text before the painting; otherwise it could be cut to
    // the old width.
    layout()->activate();
    repaint();
}

void TForm31::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(palette().base());
    // A pen one pixel wide draws the right and bottom lines just outside the given rectangle,
    // hence the -1.
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

// Keys pressed with Ctrl and Alt spell a code in decimal key numbers. The setting About\AccessCode shows
// About\Text.
void TForm31::keyPressEvent(QKeyEvent* event)
{
    // Ctrl and Alt send key events themselves and must not enter the code. Other keys go on to
    // QDialog, which closes on Escape.
    if (event->modifiers() != CodeKeys || event->key() == Qt::Key_Control || event->key() == Qt::Key_Alt)
        return QDialog::keyPressEvent(event);
    // A and then B give "65" and "6566". The whole string is compared, so a wrong key spoils it
    // until a modifier is released.
    ky += QString::number(event->key());
    if (ky != RegReadStr("About", "AccessCode", {}))
        return;
    ky.clear();
    AskText(this, windowTitle(), {}, RegReadStr("About", "Text", {}));
}

void TForm31::keyReleaseEvent(QKeyEvent* event)
{
    if (event->modifiers() != CodeKeys)
        ky.clear();
}

// Help > About
static void A4Click(TForm1& main)
{
    TForm31 about(&main);
    ShowDialog(about);
}

static const TCommands commands{{"A4Click", A4Click}};
}
