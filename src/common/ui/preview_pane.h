#pragma once

#include <QWidget>

class QCheckBox;
class QLabel;

// Beside the files of a dialog: a picture of the chosen one and what is known of it.
class TFrame10 : public QWidget
{
    Q_OBJECT
public:
    explicit TFrame10(QWidget* parent);

    QCheckBox* ZmCK; // "显示缩略图"
    QLabel *Label1, *Image1;
};
