#pragma once

#include <QSlider>

// A slider that goes where it is clicked. It reports a change at every movement and once more at the release.
class TTrackBar : public QSlider
{
    Q_OBJECT
public:
    TTrackBar(QWidget* parent, int min, int max, int value);

signals:
    void Changed();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
};
