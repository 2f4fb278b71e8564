#pragma once

#include <QWidget>

class QCheckBox;
class QLabel;

// The part of a file dialog that shows a preview of the chosen picture and its size.
class TFrame10 : public QWidget
{
    Q_OBJECT
public:
    explicit TFrame10(QWidget* parent);

    QCheckBox* ZmCK; // "显示缩略图"
    QLabel *Label1, *Image1;
};
