// A calendar as a layer, and as a document of its own.

#include "calendar/calendar_panel.h"
#include "commands/decorate.h"
#include "docwindow/document_window.h"
#include "filecmd/documents.h"
#include "model/size.h"
#include "paint/gradient_list.h"
#include "platform/settings.h"
#include "raster/gradients.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/toolbox.h"
#include "ui/color_dialog.h"
#include "ui/rows.h"

#include <QStackedWidget>

namespace kvimage
{
namespace
{
// The calendar wizard: size and background, then the calendar.
class TForm70 : public TDialog
{
public:
    // The controls are created by member initializers, so they exist before this body runs; the
    // body lays them out in two pages and connects them. Page 0 holds size and background, page 1
    // the calendar panel.
    explicit TForm70(TForm1& main) : TDialog(&main, "日历制作向导"), main(main)
    {
        setObjectName("TForm70");
        auto* const first = new QWidget(this);
        auto* const sides = new QHBoxLayout(first);
        auto* const left = new QVBoxLayout;
        sides->setContentsMargins({});
        sides->addLayout(left);
        sides->addWidget(sample, 1);
        sample->setAlignment(Qt::AlignCenter);
        auto* const rows = new TRows(first, left);
        rows->Add({}, "宽度:", {wide, Text(first, {}, "像素")});
        rows->Add({}, "高度:", {high, Text(first, {}, "像素")});
        rows->Add({}, "背景:", {plain, color});
        rows->Add({}, {}, {shaded, gradients});
        left->addStretch();
        Grouped({plain, shaded}, 0);
        // setChecked emits toggled only when the state changes. Picking another gradient while
        // "shaded" is already on would therefore leave the old sample, so ShowSample is called
        // directly as well.
        MakeGradientList(main, *gradients, [this] {
            shaded->setChecked(true);
            ShowSample();
        });
        connect(shaded, &QRadioButton::toggled, this, &TForm70::ShowSample);
        for (TSpinEdit* side : {wide, high})
            connect(side, &TSpinEdit::Changed, this, &TForm70::ShowSample);

        pages->addWidget(first);
        pages->addWidget(panel);
        Body->addWidget(step);
        Body->addWidget(pages);
        Buttons->insertWidget(Buttons->indexOf(Ok), back);
        connect(back, &QPushButton::clicked, this, [this] { ShowPage(0); });
        ShowPage(0);
        ShowSample();
    }

    // The OK button serves both pages: on page 0 it moves on to the calendar, on page 1 it stores
    // the settings and closes. SaveSet reports a storing failure itself and returns nothing, so
    // the wizard still goes on to create the image.
    void accept() override
    {
        if (pages->currentIndex() == 0)
            return ShowPage(1);
        panel->SaveSet();
        TDialog::accept();
    }

    // Runs after the dialog has closed, while the wizard object still holds the chosen values.
    // Layer 0 becomes the background and layer 1 the calendar; false from any step makes D5Click
    // show its failure message.
    bool Create(TqzImageVcl& img) const
    {
        if (!img.CreatePicLayers(true, color->SelColor(), 24, wide->Value(), high->Value()))
            return false;
        // The size is read back from the image, not from the spin boxes, so the background matches
        // the picture it is put into.
        img.Layers[0].Data = Ground({img.PicWidth, img.PicHeight});
        if (!AddCalendarLayer(img, panel->Calendar(), panel->Almanac()))
            return false;
        // A calendar that is larger than the sheet is reduced rather than cut.
        const QSize sheet(img.PicWidth, img.PicHeight), drawn(img.Layers[1].Width(), img.Layers[1].Height());
        // boundedTo takes the smaller value for each side, so the sizes differ as soon as one side
        // is too long. A 1600 x 1200 calendar on a 1200 x 1600 sheet is scaled to 1200 x 900; the
        // margin is 0 x 700, which puts it at (0, 350).
        if (drawn.boundedTo(sheet) != drawn) {
            const QSize size = drawn.scaled(sheet, Qt::KeepAspectRatio).expandedTo({1, 1});
            const QSize margin = sheet - size;
            if (!ReSetLayerSize(img, 1, {margin.width() / 2, margin.height() / 2},
                                {size.width(), size.height()}))
                return false;
        }
        return img.UpdateShowBmp();
    }

private:
    // The solid colour is laid down first and is the whole result unless "shaded" is on. If the
    // list yields no gradient, one made of the toolbox colours is drawn.
    TBitmap Ground(QSize size) const
    {
        TBitmap ground(size.width(), size.height());
        ground.FillColor(color->SelColor());
        if (shaded->isChecked()) {
            const TGradient toolbox{{main.Tools().BackColor(), 0, 1}, {main.Tools().ForeColor(), 0, 0}};
            TCanvas canvas(ground);
            DrawGradientV(ChosenGradient(*gradients).value_or(toolbox), canvas, 0, 0, size.width(),
                          size.height());
        }
        return ground;
    }
    void ShowSample()
    {
        // The sample keeps the proportions within 440 x 440: 1200 x 1600 becomes 330 x 440. A
        // sheet of 10000 x 1 would come out 440 x 0, so each side is raised to at least one pixel
        // below.
        const QSize size = QSize(wide->Value(), high->Value()).scaled(440, 440, Qt::KeepAspectRatio);
        sample->setPixmap(QPixmap::fromImage(Ground(size.expandedTo({1, 1})).View().copy()));
    }
    void ShowPage(int page)
    {
        pages->setCurrentIndex(page);
        step->setText(page == 0 ? "第一步：设置尺寸和背景" : "第二步：设置日历");
        Ok->setText(page == 0 ? "下一步" : "完成");
        back->setEnabled(page == 1);
        // The panel shows a single colour behind its preview. A strip one pixel wide and 64 high
        // is drawn as the background, and the pixel at half its height stands for the whole;
        // without a gradient that is the plain colour.
        panel->SetBackground(Ground({1, 64}).Color(0, 32));
    }

    TForm1& main;
    QLabel *const step = Text(this, "Label1", {}), *const sample = Text(this, "Image2", {});
    QStackedWidget* const pages = new QStackedWidget(this);
    TSpinEdit *const wide = Spin(this, "WidthEdit", 1, 10'000, 1200), *const high = Spin(this, "HeightEdit",
                                                                                         1, 10'000, 1600);
    QRadioButton *const plain = Radio(this, "RadioButton1", "纯色"), *const shaded = Radio(
                                                                         this, "RadioButton2", "渐变色");
    TPBColor* const color = ColorButton(this, "BkCor", Setting("Calendar", "BackColor", clWhite), [this] {
        plain->setChecked(true);
        ShowSample();
    });
    QComboBox* const gradients = List(this, "ComboBox1", {});
    TCalendarPanel* const panel = new TCalendarPanel(this, clWhite);
    QPushButton* const back = Button(this, "BackButton", "上一步");
};

// Tools > Insert calendar
void I7Click(TForm1& main)
{
    TForm2* const document = CommandDocument(main);
    if (!document)
        return;
    // Read once before the dialog opens, so the preview and the mark on the new layer use the same
    // background.
    const TColor background = main.Tools().BackColor();
    TForm77 dialog(&main, background);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return;
    const TRiLiRcd& calendar = dialog.Panel->Calendar();
    try {
        // MarkAsCalendar works on the current layer, so it may run only after the bitmap was
        // added; otherwise the settings would land on a layer that was there before. Large fonts
        // and spaces can exhaust memory, hence the catch.
        const TDrawn drawn = DrawCalendar(calendar, dialog.Panel->Almanac());
        if (kvAddBitmapToImage(main, drawn.colors, drawn.alpha, "日历"))
            MarkAsCalendar(document->qzImg->CurrentLayer(), calendar, background);
    } catch (const std::bad_alloc&) {
        ShowError(&main, "内存不足");
    }
}

// Tools > Calendar wizard
void D5Click(TForm1& main)
{
    main.BeforeCommand();
    TForm70 wizard(main);
    // The && keeps a cancelled wizard silent: MakeDesign, and with it the error message, is
    // reached only after acceptance.
    if (ShowDialog(wizard) == QDialog::Accepted &&
        !MakeDesign(main, [&](TqzImageVcl& img) { return wizard.Create(img); }))
        ShowError(&main, "创建图像失败！");
}

// The handlers are local to this file, so this table is what connects them to their command names.
const TCommands commands{{"I7Click", I7Click}, {"D5Click", D5Click}};
}
}
