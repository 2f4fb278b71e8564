#include "ui/status_bar.h"

#include <QEvent>

// Shows the start of a text that is too long, and the whole of it as a hint.
class TPanelLabel : public QLabel
{
public:
    using QLabel::QLabel;
    QSize minimumSizeHint() const override { return {0, QLabel::minimumSizeHint().height()}; }
};

TqzStatusBar::TqzStatusBar(QWidget* parent, const std::vector<int>& widths) : QStatusBar(parent)
{
    for (const int width : widths) {
        auto* panel = new TPanelLabel(this);
        panel->setTextFormat(Qt::PlainText);
        panel->setIndent(6);
        addWidget(panel, width);
        panels.push_back(panel);
    }
}

void TqzStatusBar::SetText(int panel, const QString& text)
{
    if (panels.at(panel)->text() == text)
        return;
    panels[panel]->setText(text);
    panels[panel]->setToolTip(text);
}

QString TqzStatusBar::Text(int panel) const
{
    return panels.at(panel)->text();
}
