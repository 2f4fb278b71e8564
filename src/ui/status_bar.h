#pragma once

#include <QLabel>
#include <QStatusBar>

#include <vector>

// A status bar of text panels that also holds other widgets.
class TqzStatusBar : public QStatusBar
{
    Q_OBJECT
public:
    // Widths at which a panel starts to grow; the last one takes the rest.
    TqzStatusBar(QWidget* parent, const std::vector<int>& widths);

    void SetText(int panel, const QString& text);
    QString Text(int panel) const;

private:
    std::vector<QLabel*> panels;
};
