#include "filecmd/printer_dialogs.h"

#include "filecmd/printing.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"
#include "ui/rows.h"
#include "ui/screen_room.h"

#include <QFileInfo>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>
#include <QScreen>

namespace kvimage
{
namespace
{
class TPrinterSetup : public TDialog
{
public:
    explicit TPrinterSetup(QWidget* parent) : TDialog(parent, "打印机设置")
    {
        setObjectName("PSD");
        const TPrinterChoice chosen = ChosenPrinter();
        for (const QString& name : QPrinterInfo::availablePrinterNames())
            printers->addItem(name, name);
        printers->addItem("PDF 文件", QString());
        printers->setCurrentIndex(printers->findData(chosen.Name));
        ListPapers(chosen.Paper);
        auto* const rows = new TRows(this, Body);
        rows->Add("Label1", "打印机:", {printers});
        rows->Add("Label2", "纸张:", {papers});
        rows->Add("Label3", "方向:", {direction->button(0), direction->button(1)});
        direction->button(chosen.Direction)->setChecked(true);
        connect(printers, &QComboBox::currentIndexChanged, this, [this] { ListPapers(OwnPaper(Info())); });
    }

    TPrinterChoice Choice() const
    {
        return {printers->currentData().toString(),
                {},
                sizes[papers->currentIndex()],
                QPageLayout::Orientation(direction->checkedId())};
    }

private:
    // Null for a PDF file.
    QPrinterInfo Info() const { return QPrinterInfo::printerInfo(printers->currentData().toString()); }

    void ListPapers(const QPageSize& chosen)
    {
        using Q = QPageSize;
        sizes = Info().isNull() ? QList<Q>{Q(Q::A3),    Q(Q::A4),     Q(Q::A5),    Q(Q::A6),     Q(Q::JisB4),
                                           Q(Q::JisB5), Q(Q::Letter), Q(Q::Legal), Q(Q::Tabloid)}
                                : Info().supportedPageSizes();
        const auto same = [&](const Q& size) { return size.isEquivalentTo(chosen); };
        auto place = std::ranges::find(sizes, chosen); // there may be another name for its size
        if (place == sizes.end())
            place = std::ranges::find_if(sizes, same);
        const int index = int(place - sizes.begin());
        if (place == sizes.end())
            sizes << chosen;
        papers->clear();
        for (const Q& size : sizes)
            papers->addItem(size.name());
        papers->setCurrentIndex(index);
    }

    QComboBox* const printers = List(this, "ComboBox1", {});
    QComboBox* const papers = List(this, "ComboBox2", {});
    QList<QPageSize> sizes; // as `papers` lists them
    QButtonGroup* const direction =
        Grouped({Radio(this, "RadioButton1", "纵向"), Radio(this, "RadioButton2", "横向")}, 0);
};

// Qt's print dialog opens the printer's properties itself, also where they are higher than the screen.
class TPropertiesKeeper : public QObject
{
    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (event->type() == QEvent::Polish)
            if (auto* const dialog = qobject_cast<QDialog*>(object))
                KeepOnScreen(*dialog, dialog->screen()->availableSize());
        return false;
    }
};
}

// Qt adds no extension to a new PDF file. False when one with the whole name exists and the user keeps it.
static bool CompleteFileName(QWidget* parent)
{
    const QString file = Printer().outputFileName(), whole = file + ".pdf";
    if (file.isEmpty() || QFileInfo::exists(file) || ExtensionOf(file) == "pdf")
        return true;
    if (QFileInfo::exists(whole) && !MayReplace(parent, whole))
        return false;
    Printer().setOutputFileName(whole);
    return true;
}

void SetUpPrinter(QWidget* parent)
{
    TPrinterSetup dialog(parent);
    if (ShowDialog(dialog) == QDialog::Accepted)
        UsePrinter(dialog.Choice());
}

bool ConfirmPrinting(QWidget* parent, const QString& title, bool selection)
{
    const TPrinterChoice before = ChosenPrinter();
    Printer().setDocName(title);
    Printer().setPrintRange(QPrinter::AllPages);
    Printer().setCopyCount(1);
    QPrintDialog Pdl(&Printer(), parent);
    Pdl.setOption(QPrintDialog::PrintPageRange, false);
    Pdl.setOption(QPrintDialog::PrintSelection, selection);
    if (auto* const printers = Pdl.findChild<QComboBox*>("printers"))
        printers->setMinimumContentsLength(30); // else the path of a PDF file has no room below it
    TPropertiesKeeper keeper;
    qApp->installEventFilter(&keeper);
    UsePrinter(before); // the dialog has chosen a real printer even for a PDF file
    if (ShowDialog(Pdl) != QDialog::Accepted || !CompleteFileName(parent)) {
        UsePrinter(before); // the dialog has changed it at each click
        return false;
    }
    // Qt goes back to the printer's own paper, also when nothing is touched.
    const QPageSize paper = Printer().pageLayout().pageSize();
    const bool untouched =
        Printer().printerName() == before.Name && paper.isEquivalentTo(OwnPaper(QPrinterInfo(Printer())));
    Printer().setPageSize(untouched ? before.Paper : paper); // a PDF file had the margins of the last printer
    return true;
}
}
