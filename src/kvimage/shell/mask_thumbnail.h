#pragma once

#include <QDialog>

class QLabel;

namespace kvimage
{
class TForm1;
class TForm2;

// The layer's mask in a small window. While it is open, the tools paint on the mask.
class TForm29 : public QDialog
{
    Q_OBJECT
public:
    explicit TForm29(TForm1& main);

    void ShowFor(TForm2* document); // null closes it
    void FormShow();                // draws the mask again
    int DocID = 0;                  // the document whose mask it shows

private:
    TForm1& main;
    QLabel* Image1;
};
}
