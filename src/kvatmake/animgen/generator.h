#pragma once
// What the dialogs that make frames share. Each does its work in accept():
//     if (ChangeAnimation(document, [&](TAnimation& amn) { amn.AddBehindSelected(frame, delay); ... }))
//         TDialog::accept();

#include "animator/commands.h"
#include "codecs/gif.h"
#include "ui/dialog.h"
#include "ui/rows.h"

#include <QFrame>
#include <QGroupBox>
#include <QTimer>

namespace kvatmake
{
// A sunken box that shows a picture or plays a GIF for ever: centred, and reduced when it is too large.
class TAnimationPreview : public QFrame
{
    Q_OBJECT
public:
    // `room` is the size inside the frame.
    TAnimationPreview(QWidget* parent, const QString& name, TSize room);

    void Show(TBitmap picture);
    void Play(TGIFImage gif); // a GIF without frames clears the box
    const TGIFImage& Gif() const { return gif; }
    const TBitmap& Picture() const { return picture; } // what shows now
    TSize Room() const { return {contentsRect().width(), contentsRect().height()}; }
    void SetRoom(TSize room);
    void SetGround(const QColor& color); // behind the picture and its transparent pixels

signals:
    void Clicked();

protected:
    QRect PictureBox() const;
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void PlayNext();

    TGIFImage gif;
    std::size_t next = 0;
    TBitmap picture, ground; // the next frame is drawn on the ground
    QTimer timer;
};

// A group box around one control.
QGroupBox* Framed(const QString& caption, QWidget* control);
// Sets the tab order and gives the first control the focus.
void InTabOrder(std::initializer_list<QWidget*> controls);

// Adds the row "每帧显示时间:" and returns its field, Edit1. Read it with DelayOf or CheckedDelay.
QLineEdit* AddDelayRow(QWidget* parent, TRows& rows, const QString& unit = "秒");

// The group "合成范围": all frames, or those from the selected one on, which the user can change.
class TFrameRangeBox : public QGroupBox
{
public:
    TFrameRangeBox(QWidget* parent, const TAnimation& amn, bool all);

    // Counted from 0. First may be greater than Last.
    int First() const { return RadioButton1->isChecked() ? Index(*SpinEdit1) : 0; }
    int Last() const { return RadioButton1->isChecked() ? Index(*SpinEdit2) : count - 1; }

    TRows* const Rows; // takes further rows

private:
    int Index(const TSpinEdit& edit) const { return std::clamp(edit.Value(), 1, count) - 1; }

    const int count;
    QRadioButton* const RadioButton1;
    TSpinEdit *const SpinEdit1, *const SpinEdit2;
};
}
