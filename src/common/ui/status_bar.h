#pragma once

#include <QLabel>
#include <QStatusBar>

#include <vector>

// A status bar of text panels that also holds other widgets.
class TqzStatusBar : public QStatusBar
{
    Q_OBJECT
public:
    // The panels share the bar in the proportion of their widths.
    TqzStatusBar(QWidget* parent, const std::vector<int>& widths);

    void SetText(int panel, const QString& text);
    QString Text(int panel) const;
    // The hint of the control under the pointer covers the first panel; an empty one uncovers it.
    void ShowHint(const QString& hint);

private:
    std::vector<QLabel*> panels;
    QString covered; // the first panel's own text
};
