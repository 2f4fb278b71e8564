/*
 * Writes an animation as one picture with its frames laid out in a grid, and reads such a picture
 * back as a new animation. One dialog class serves both ways: the constructor chosen decides which
 * controls exist, and the click handlers read them after OK, while the dialog still lives. Drawing
 * and cutting run inside Perform, and a drawn sheet is saved only if that reports success.
 */
#include "animation/sheets.h"
#include "animator/dialog_parts.h"
#include "animator/file_commands.h"
#include "platform/numbers.h"
#include "platform/texts.h"
#include "ui/file_dialog.h"

namespace kvatmake
{
namespace
{
// The frames in a row of the sheet to write, or the cell and the delay of the sheet to read.
struct TForm23 : TDialog
{
    TForm23(QWidget* parent, int frames) : TDialog(parent, "输出单幅连续帧图"), Cb1(List(this, "Cb1", {}))
    {
        setObjectName("TForm23");
        // Offers only divisors of the frame count, largest first, so that each row is full: 12
        // frames give 12, 6, 4, 3, 2 and 1.
        for (int count = frames; count >= 1; --count)
            if (frames % count == 0)
                Cb1->addItem(QString::number(count));
        // Without a 4 in the list the first entry is taken, which is all frames in one row: 7
        // frames start at 7.
        Cb1->setCurrentIndex(std::max(Cb1->findText("4"), 0));
        Cb1->setMinimumWidth(160);
        Body->addLayout(Sentence({Text(this, "Label1", "每行帧数:"), Cb1}));
        Cb1->setFocus();
    }

    TForm23(QWidget* parent, TSize sheet, const TSheetInfo& name) : TDialog(parent, "导入连续帧图")
    {
        setObjectName("TForm23");
        // A size found in the file name wins, and 0 means none. Otherwise a side of 400 proposes a
        // quarter, 100, while 402 does not divide by 4 and stays whole.
        const auto side = [this](const char* box, int whole, int named) {
            return Spin(this, box, 1, whole, named != 0 ? named : whole % 4 == 0 ? whole / 4 : whole);
        };
        SpinEdit1 = side("SpinEdit1", sheet.width, name.tmpw);
        SpinEdit2 = side("SpinEdit2", sheet.height, name.tmph);
        Edit1 = DelayEdit(this, NumberText((name.tmpspeed != 0 ? name.tmpspeed : 100) / 1000.0));
        auto* grid = new QGridLayout;
        grid->addWidget(Text(this, "Label1", "每帧尺寸:"), 0, 0);
        grid->addLayout(
            Sentence({SpinEdit1, Text(this, "Label2", "X"), SpinEdit2, Text(this, "Label3", "像素")}), 0, 1);
        grid->addWidget(Text(this, "Label4", "每帧显示时间:"), 1, 0);
        grid->addLayout(Sentence({Edit1, Text(this, "Label5", "秒")}), 1, 1);
        Body->addLayout(grid);
        SpinEdit1->setFocus();
    }

    void accept() override
    {
        // Edit1 is null when exporting, so OK closes at once. When importing, the delay must pass
        // the check first, because N76Click calls value() on the parsed text.
        if (!Edit1 || CheckedDelay(*Edit1))
            TDialog::accept();
    }

    QComboBox* Cb1 = nullptr;
    TSpinEdit *SpinEdit1 = nullptr, *SpinEdit2 = nullptr;
    QLineEdit* Edit1 = nullptr;
};
}

// The proposed name of a sheet, beside the animation's file.
static QString SheetName(const TForm2& document)
{
    const TAnimation& amn = document.Amn;
    double delays = 0;
    for (const TAmnrcd& frame : amn.Frames)
        delays += frame.nStop;
    // The last number is the mean nStop times ten: stops of 10, 10 and 20 at 300 by 200 give
    // _300x200_133.bmp.
    return WithExtension(document.Caption(), {}).chopped(1) +
           QString("_%1x%2_%3.bmp").arg(amn.AWidth).arg(amn.AHeight).arg(Round(delays * 10 / amn.FrameCnt()));
}

// File > Export a frame sheet
static void N74Click(TForm2& document)
{
    TForm23 dialog(&document.Main, document.Amn.FrameCnt());
    TBitmap sheet;
    const auto draw = [&] { sheet = OutFramesBmp(document.Amn, dialog.Cb1->currentText().toInt()); };
    if (ShowDialog(dialog) == QDialog::Accepted && Perform(document.Main, Processing, draw))
        SaveBitmapAs(document.Main, sheet, SheetName(document));
}

// File > Import a frame sheet
static void N76Click(TForm1& main)
{
    const QString path = ChooseFile(&main, "打开", PictureTypes({"gif", "bmp", "jpg", "jpeg", "png"}));
    TShown sheet;
    if (path.isEmpty() || !Perform(main, "正在载入图片...", [&] { sheet = PictureOrError(path); }))
        return;
    TForm23 dialog(&main, SizeOf(sheet.Colors), GetActImageInfo(QFileInfo(path).fileName()));
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    Perform(main, Processing, [&] {
        const TSize cell{dialog.SpinEdit1->Value(), dialog.SpinEdit2->Value()};
        main.NewDocument(AnimationOfSheet(sheet, cell, DelayOf(dialog.Edit1->text()).value()));
    });
}

static const TCommands commands{{"N74Click", OnDocument(N74Click)}, {"N76Click", N76Click}};
}
