/*
 * Keeps one label for each width and addresses them by index. The first panel has two sources, its
 * own text in covered and a passing hint, and the hint replaces only what is shown.
 */
#include "ui/status_bar.h"

TqzStatusBar::TqzStatusBar(QWidget* parent, const std::vector<int>& widths) : QStatusBar(parent)
{
    for (const int width : widths) {
        auto* panel = new QLabel(this);
        // A long text must not push the other panels.
        panel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        panel->setIndent(6);
        addWidget(panel, width);
        panels.push_back(panel);
    }
}

void TqzStatusBar::SetText(int panel, const QString& text)
{
    // at() throws on an index out of range, so the unchecked access below meets only valid ones.
    panels.at(panel)->setText(text);
    panels[panel]->setToolTip(text); // the panel may cut it
    if (panel == 0)
        covered = text;
}

void TqzStatusBar::ShowHint(const QString& hint)
{
    panels[0]->setText(hint.isEmpty() ? covered : hint);
}

QString TqzStatusBar::Text(int panel) const
{
    return panels.at(panel)->text();
}
