// The gradient editor, which every list of gradients opens with its first entry.

#include "filters/stop_bar.h"
#include "paint/gradient_list.h"
#include "platform/texts.h"
#include "shell/main_window.h"
#include "ui/color_dialog.h"
#include "ui/color_swatch.h"
#include "ui/dialog.h"

#include <QApplication>

namespace kvimage
{
namespace
{
// A bar of colour stops, the selected stop's colour and position, and a list of gradients to start from.
class TForm17 : public TDialog
{
public:
    TForm17(QWidget* parent, TForm1& main) : TDialog(parent, "新建渐变色"), main(main)
    {
        setObjectName("TForm17");
        QLabel* const Label6 = Text(this, "Label6", "载入已存在的渐变色设置:");
        opnCB5 = List(this, "opnCB5", {});
        Button2 = Button(this, "Button2", "删除");
        bar = new TStopBar(this);
        PBColor1 = Named(new TPBColor(this, clBlack), "PBColor1");
        PBColor1->setFixedSize(41, 22);
        PBColor1->setCursor(Qt::PointingHandCursor);
        Edit1 = NumberEdit(this, "Edit1", "0");
        Edit1->setFixedWidth(52);
        Edit1->setReadOnly(true);
        QPushButton* const Button1 = Button(this, "Button1", "删除选中的颜色");

        QHBoxLayout* const list = InRow({Label6, opnCB5, Button2});
        list->addStretch();
        QHBoxLayout* const stop =
            InRow({Text(this, "Label5", "选中颜色点的颜色:"), PBColor1, Text(this, "Label2", "颜色位置:"),
                   Edit1, Text(this, "Label3", "%"), Button1});
        stop->addStretch();
        Body->addLayout(list);
        Body->addSpacing(6);
        Body->addWidget(bar, 0, Qt::AlignHCenter);
        Body->addWidget(
            Text(this, "Label4",
                 "在上面的鼠标指针为手形的地方点击鼠标左键或创建新的颜色点，拖动鼠标可拖动颜色点"));
        Body->addLayout(stop);
        // The row is hidden, not left out, so ListGradients and UserSection can use opnCB5 and
        // Button2 either way.
        for (QWidget* control : std::initializer_list<QWidget*>{Label6, opnCB5, Button2})
            control->setHidden(UsesColorLV(main));
        ListGradients();

        // QComboBox::activated comes from the user's choice alone. ListGradients can therefore
        // reset the index after a deletion without LoadEntry replacing the stops in the bar.
        connect(opnCB5, &QComboBox::activated, this, &TForm17::LoadEntry);
        connect(Button2, &QPushButton::clicked, this, &TForm17::DeleteEntry);
        connect(bar, &TStopBar::Selected, this, &TForm17::ShowStop);
        connect(bar, &TStopBar::DoubleClicked, this, &TForm17::ChooseStopColor);
        connect(PBColor1, &TPBColor::Clicked, this, &TForm17::ChooseStopColor);
        connect(Edit1, &QLineEdit::textChanged, this, &TForm17::PlaceStop);
        connect(Button1, &QPushButton::clicked, this, &TForm17::DeleteStop);
    }

    std::optional<int> Section; // see TGradientEditor

    // Closes the dialog only when the gradient was stored. After a failed save Section is empty,
    // the dialog stays open and the bar still holds the stops for another try.
    void accept() override
    {
        Section = AddUserGradient(bar->Stops());
        if (Section)
            TDialog::accept();
        else
            ShowError(this, "保存文件失败！");
    }

private:
    void ListGradients()
    {
        FillGradientList(*opnCB5);
        opnCB5->setCurrentIndex(NewGradientEntry);
        Button2->setEnabled(false);
    }

    // The number of the chosen entry among the user's gradients, counted from 1. The shipped ones
    // come first in the list, so the last of them gives 0 and the entry after it 1. LoadEntry
    // enables Button2 only from 1 on, since anything lower is no user gradient to delete.
    int UserSection() const { return opnCB5->currentIndex() - FirstStoredEntry - sysCnt + 1; }

    void LoadEntry(int entry)
    {
        const TToolOptions options = main.ToolOptions();
        // The toolbox entry is built from the current colours, background first. An entry without
        // a gradient loads an empty TGradient.
        bar->Load(entry == ToolboxGradientEntry ? TGradient{{options.BackColor}, {options.ForeColor}}
                                                : ChosenGradient(*opnCB5).value_or(TGradient()));
        Button2->setEnabled(UserSection() >= 1);
    }

    void DeleteEntry()
    {
        if (DeleteUserGradient(UserSection()))
            ListGradients();
        else
            ShowError(this, "保存文件失败！");
    }

    void ShowStop()
    {
        PBColor1->SetSelColor(bar->Color());
        Edit1->setReadOnly(!bar->IsInner());
        Edit1->setText(NumberText(bar->Percent()));
    }

    void ChooseStopColor()
    {
        if (TColor color = bar->Color(); ChooseColor(this, color)) {
            PBColor1->SetSelColor(color);
            bar->SetColor(color);
        }
    }

    void PlaceStop(const QString& text)
    {
        bool number = false;
        const double percent = text.toDouble(&number);
        if (percent > 100)
            Edit1->setText("98");
        else if (number)
            bar->SetPercent(percent);
    }

    void DeleteStop()
    {
        if (bar->IsInner())
            bar->Delete();
        else
            ShowError(this, "不能删除起始颜色点及结束颜色点");
        // Locks the position until the next Selected signal, when ShowStop decides anew.
        Edit1->setReadOnly(true);
    }

    TForm1& main;
    const int sysCnt = int(ShippedGradients().size());
    QComboBox* opnCB5;
    QPushButton* Button2;
    TStopBar* bar;
    TPBColor* PBColor1;
    QLineEdit* Edit1;
};

std::optional<int> EditGradient(TForm1& main)
{
    // Makes the editor a child of the dialog it was called from, so that it stands above it.
    // Without a modal dialog the main window is the parent.
    QWidget* const caller = QApplication::activeModalWidget();
    TForm17 dialog(caller ? caller : &main, main);
    ShowDialog(dialog);
    // Still empty if the dialog was closed without a successful accept.
    return dialog.Section;
}

const TGradientEditor editor{{"TForm17", EditGradient}};
}
}
