/*
 * Runs the real main window with its palettes, tool options, tips and process start under gtest.
 * Most cases build a TForm1, often add documents through Open, act by menu item, tool code or
 * synthetic Qt events on widgets found by object name, and read the result back from layers, tool
 * options or widgets. Dialogs are answered by the shared callback DialogAnswer and message boxes
 * by ExpectMessage, so both must be set before the action that opens them. Tests that type or
 * check the focus first show and activate the window. Settings, colours and styles are files under
 * UserDataPath(), and the Start cases also launch the built program as separate processes.
 */
#include "docwindow/document_window.h"
#include "docwindow/tool_codes.h"
#include "formats/exchange.h"
#include "layerstyle/style_file.h"
#include "link/link.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/color_table.h"
#include "shell/commands.h"
#include "shell/layers_palette.h"
#include "shell/main_window.h"
#include "shell/mask_thumbnail.h"
#include "shell/navigator.h"
#include "shell/option_bar.h"
#include "shell/start.h"
#include "shell/thumbnails.h"
#include "shell/toolbox.h"
#include "support/facts.h"
#include "support/grey_items.h"
#include "support/window_test.h"
#include "ui/balloon_tip.h"
#include "ui/controls.h"
#include "ui/message.h"
#include "ui/status_bar.h"

#include <gmock/gmock.h>

#include <QAction>
#include <QColorDialog>
#include <QDir>
#include <QFile>
#include <QListWidget>
#include <QMenu>
#include <QProcess>
#include <QStandardPaths>
#include <QTest>
#include <QTextBrowser>
#include <QToolButton>
#include <QTreeWidget>

using namespace kvimage;

// Layers of 8 x 6 pixels, each shifted by its index.
static TForm2& Open(TForm1& main, int layers)
{
    TForm2* document = main.NewDocument();
    TqzImageVcl& img = *document->qzImg;
    img.CreatePicLayers(true, clWhite, 24, 8, 6);
    // Slot 0 was filled by CreatePicLayers and keeps its name, so the copies begin at 1. With
    // three layers, lx becomes 0, 1 and 2, and the names L1 and L2 join that of the background.
    for (int i = 1; i < layers; i++) {
        img.Layers[i] = img.Layers[0];
        img.Layers[i].nName = QString("L%1").arg(i);
        img.Layers[i].lx = i;
    }
    img.LayerCount = layers;
    document->show();
    // The layers were written straight into the image, so the palette has to be told to read them
    // before a test looks at its list.
    main.UpdateLayerList();
    return *document;
}

// The palette must hold a tool button of this name, because findChild gives null for an unknown
// one.
static void Click(QWidget& palette, const char* name)
{
    palette.findChild<QToolButton*>(name)->click();
}

TEST(Toolbox, ChoosesToolsWithTheirOptions)
{
    TForm1 main;
    // This flag lives outside the window, so its value outlasts the test when several run in one
    // process.
    ToolTipHidden = true;
    TTools& tools = main.Tools();
    Click(tools, "SpeedButton3");
    EXPECT_EQ(main.ToolCode(), 7);
    // An ASSERT, because the next line dereferences the panel and some tools have none, as code 18
    // shows further down.
    ASSERT_TRUE(main.OptionBar().VisiblePanel());
    EXPECT_EQ(main.OptionBar().VisiblePanel()->objectName(), "Panel10");
    const auto hint = [&] { return main.findChild<TqzStatusBar*>()->Text(2); };
    EXPECT_NE(hint(), "");
    for (const int silent : {tcLighten, tcDarken, tcShrink, tcExpand}) {
        // The wand is chosen again in each round to put a hint back. Without it, an empty text
        // could be left over from the previous silent tool and would prove nothing.
        main.SetToolCode(tcWand);
        main.SetToolCode(silent);
        EXPECT_EQ(hint(), "");
    }
    main.SetToolCode(tcWand);
    Click(tools, "SpeedButton3"); // a second click lets it go
    EXPECT_EQ(main.ToolCode(), 0);
    // Letting the tool go clears the code but leaves its panel standing, unlike the change to tool
    // 18 below, which has no panel.
    EXPECT_EQ(main.OptionBar().VisiblePanel()->objectName(), "Panel10");
    main.SetToolCode(18);
    EXPECT_FALSE(main.OptionBar().VisiblePanel());

    // The eraser keeps its spacing.
    auto* spacing = main.OptionBar().Control<TSpinEdit>("OpnEdit8");
    // Codes 15 and 21 share this spin box. 15 starts at 5 and is set to 33, 21 then writes 40 into
    // the same box, and the return to 15 must show 33 again, so the value is kept by tool and not
    // by control.
    main.SetToolCode(15);
    EXPECT_EQ(spacing->Value(), 5);
    spacing->SetValue(33);
    main.SetToolCode(21);
    spacing->SetValue(40);
    main.SetToolCode(15);
    EXPECT_EQ(spacing->Value(), 33);

    // Each selection tool has its own mode.
    main.OptionBar().Control<QRadioButton>("opnRb5")->setChecked(true);
    // SelMode is one field for the selection tools, so a change of tool has to fill it anew: smAdd
    // for tool 2, whose button was checked beforehand, then smNew for tool 1.
    main.SetToolCode(2);
    EXPECT_EQ(main.ToolOptions().SelMode, smAdd);
    main.SetToolCode(1);
    EXPECT_EQ(main.ToolOptions().SelMode, smNew);

    // The brush keeps its blend mode until another tool uses its panel.
    main.SetToolCode(tcBrush);
    main.OptionBar().Control<QComboBox>("opnCB7")->setCurrentIndex(9);
    // Move and transform leave the brush's panel alone, so index 9 is still there on the return.
    // The eraser does use that panel, and the mode falls back to 0.
    main.SetToolCode(tcMove);
    main.SetToolCode(tcTransform);
    EXPECT_TRUE(tools.findChild<QToolButton*>("SpeedButton2")->isChecked());
    main.SetToolCode(tcBrush);
    EXPECT_EQ(main.ToolOptions().BrushMode, 9);
    main.SetToolCode(tcEraser);
    EXPECT_EQ(main.ToolOptions().BrushMode, 0);
}

TEST(Toolbox, KeepsTheOwnColorsOfTheDialog)
{
    TForm1 main;
    main.show();
    // The answer must be in place before the click, because the click opens the dialog and runs it
    // to its end before it returns.
    const auto Choose = [&](const char* swatch, const std::function<int(QDialog&)>& answer) {
        DialogAnswer = answer;
        QTest::mouseClick(main.Tools().findChild<QWidget*>(swatch), Qt::LeftButton);
    };
    Choose("FrCor", [](QDialog& dialog) {
        // QColorDialog keeps its custom colours in static storage. The grey written here is
        // therefore still there when the second dialog opens.
        EXPECT_EQ(QColorDialog::customColor(1), Qt::yellow);
        QColorDialog::setCustomColor(1, Qt::gray);
        auto* hex = dialog.findChild<QLineEdit*>("Edit1");
        hex->setFocus();
        // Four digits are typed from the start of the field and the last two stay as they were,
        // which gives FF8000.
        hex->setCursorPosition(0);
        // Keys go to whatever holds the focus at that moment, so the test also fails if the first
        // digits push the focus out of the field.
        for (const char digit : {'f', 'f', '8', '0'}) // FF0000 has a swatch in the dialog
            QTest::keyClick(dialog.focusWidget(), digit);
        return int(QDialog::Accepted);
    });
    EXPECT_EQ(main.Tools().ForeColor(), ColorOf(0xFF, 0x80, 0));
    EXPECT_EQ(main.ColorTable().CustomCors[0], ColorOf(0xFF, 0x80, 0));

    TqzImageVcl& img = *Open(main, 1).qzImg;
    // Gives the image a back colour behind the toolbox's back. After the visit both must agree
    // again, although the dialog was rejected.
    img.backColor = 0x123456;
    Choose("BkCor", [](QDialog&) {
        EXPECT_EQ(QColorDialog::customColor(1), Qt::gray);
        return int(QDialog::Rejected);
    });
    EXPECT_EQ(img.backColor, main.Tools().BackColor());
}

TEST(OptionBar, ReadsTheRotationLeniently)
{
    TForm1 main;
    auto* angle = main.OptionBar().Control<QComboBox>("opnCb8");
    // A number in front of the unit counts with its sign, the entry for a random turn gives 1, and
    // the bare unit gives 0 instead of an error.
    const std::pair<const char*, int> cases[] = {{"-30 度", -30}, {"随机旋转", 1}, {"度", 0}, {"45 度", 45}};
    for (const auto& [text, value] : cases) {
        // Neither Enter nor a loss of focus follows, so the option has to keep up with the text as
        // it changes.
        angle->setEditText(text);
        EXPECT_EQ(main.ToolOptions().BrushAngle, value) << text;
    }
}

TEST(OptionBar, ShowsWhatANarrowWindowCutsAfterATurnOfTheWheel)
{
    TForm1 main;
    main.resize(800, 600);
    main.show();
    main.SetToolCode(tcBrush);
    TOptionBar& bar = main.OptionBar();
    const auto* angle = bar.Control("opnCb8");
    auto* opacity = bar.Control<TSpinEdit>("OpnEdit9");
    // Maps the field into the bar's coordinates and asks for the whole rectangle, so a field that
    // is cut in part counts as not shown.
    const auto shown = [&] { return bar.rect().contains({angle->mapTo(&bar, QPoint()), angle->size()}); };
    EXPECT_FALSE(shown());
    Open(main, 1);
    QApplication::setActiveWindow(&main);
    opacity->setFocus(); // as a real wheel does
    // An angle of -600 is five notches of 120 downwards. The opacity field has to hand the turn on
    // to the bar, which scrolls, while its own value stays at 100 and it gives up the focus.
    QWheelEvent turn({}, {}, {}, {0, -600}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(opacity, &turn);
    EXPECT_TRUE(shown());
    EXPECT_EQ(opacity->Value(), 100);
    EXPECT_FALSE(opacity->hasFocus());
}

TEST(OptionBar, KeepsTheSelectionSizeInANarrowWindow)
{
    TForm1 main;
    main.resize(900, 600);
    main.show();
    main.SetToolCode(tcRoundRectSelection);
    main.OptionBar().Control<QPushButton>("Button6")->click();
    // A rectangle is contained only as a whole, so the panel behind the button must not be cut by
    // the edge of a window 900 pixels wide.
    EXPECT_TRUE(main.rect().contains(main.OptionBar().Control("Panel20")->geometry()));
}

TEST(Navigator, StepsThroughTheZooms)
{
    // From 100 the step is a factor of the square root of 2. Above 200 the pairs fit a step of 100
    // cut down to a full hundred: 250 + 100 = 350 gives 300, and 201 gives 300 as well.
    const std::pair<double, double> in[] = {{100, 141.4213562373095}, {250, 300}, {201, 300}};
    // Outwards the same rule holds: 210 - 100 = 110 gives 100. At the lower end 0.3 / 1.414 would
    // be about 0.21, so the result stops at 0.25.
    const std::pair<double, double> out[] = {{300, 200}, {210, 100}, {0.3, 0.25}, {141.42135623731, 100}};
    for (const auto& [from, to] : in)
        EXPECT_DOUBLE_EQ(ZoomedIn(from), to);
    // 141.42135623731 is a rounded number and its quotient is not exactly 100, hence a tolerance
    // in place of the strict comparison above.
    for (const auto& [from, to] : out)
        EXPECT_NEAR(ZoomedOut(from), to, 1e-9);
}

TEST(Navigator, LeavesATypedZoomAlone)
{
    TForm1 main;
    main.show();
    const TqzImageVcl& img = *Open(main, 1).qzImg;
    auto* zoom = main.Navigator().findChild<QLineEdit*>("Edit1");
    main.UpdateMenus();
    QApplication::setActiveWindow(&main);
    zoom->setFocus();
    zoom->selectAll();
    // The zoom follows each key, passing 5 and 57 on the way to 57.05. The field must not be
    // rewritten from the new zoom meanwhile, or the next digit would land in a changed text.
    QTest::keyClicks(zoom, "57.05");
    EXPECT_EQ(zoom->text(), "57.05");
    // The field holds percent and the image a fraction, so 57.05 becomes 0.5705.
    EXPECT_DOUBLE_EQ(img.ZoomValue, 0.5705);
}

TEST_F(WindowTest, ATypedZoomKeepsTheMiddleOfTheView)
{
    Open({3000, 2000});
    main.UpdateMenus();
    QApplication::setActiveWindow(&main);
    TPictureView& view = document->View();
    auto* const zoom = main.Navigator().findChild<QLineEdit*>("Edit1");
    zoom->setFocus();
    for (const TPoint place : {TPoint{400, 1200}, TPoint{2000, 300}}) {
        view.ScrollTo(place.x, place.y);
        // The image position under the middle of the view, with fractions. Later positions are
        // compared with this one and not with the one before, so small drifts that add up are
        // noticed.
        const QPointF spot = view.SpotAt(view.Middle());
        // Typing 250 passes through 2 percent, where 3000 x 2000 pixels shrink to 60 x 40. Nothing
        // can be scrolled then, so the scroll bars alone cannot remember the place.
        for (const char* percent : {"250", "80", "100"}) { // each begins with a zoom that shows everything
            zoom->selectAll();
            QTest::keyClicks(zoom, percent);
            const QPointF way = view.SpotAt(view.Middle()) - spot;
            EXPECT_LT(std::hypot(way.x(), way.y()), 0.01) << percent; // the scroll bars come and go
        }
    }
}

TEST(Palettes, TakeTheWheelOnlyAfterAClick)
{
    TForm1 main;
    main.show();
    TForm2& document = Open(main, 1);
    QApplication::setActiveWindow(&main);
    document.setFocus();
    for (const auto* palette : main.findChildren<TPaletteWindow*>())
        for (QWidget* field : palette->findChildren<QWidget*>()) {
            // Combo boxes and spin boxes are the fields that change their value under the wheel in
            // Qt, so other widgets are passed over.
            if (!field->inherits("QComboBox") && !field->inherits("QAbstractSpinBox"))
                continue;
            // Qt marks the property that a widget edits as its user property, such as currentText
            // of a combo box. One lambda can so read both kinds of field.
            const auto value = [&] { return field->metaObject()->userProperty().read(field); };
            const QVariant before = value();
            QWheelEvent turn({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
            // sendEvent goes straight to the field and skips the focus handling of a real wheel,
            // which is why the focus policy is checked on its own below.
            QCoreApplication::sendEvent(field, &turn);
            EXPECT_EQ(value(), before) << field->objectName().toStdString();
            EXPECT_NE(field->focusPolicy(), Qt::WheelFocus); // a real wheel would give it the focus
        }
    auto* const mode = main.LayersPalette().findChild<QComboBox*>("Cb1");
    // With the focus, the same turn of one notch must work: the mode moves from entry 0 to 1, and
    // the layer's AC follows.
    mode->setFocus();
    QWheelEvent turn({}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(mode, &turn);
    EXPECT_EQ(document.qzImg->Layers[0].AC, 1);
    document.docchanged = false;
}

TEST(Navigator, PlacesTheLayerAsTyped)
{
    TForm1 main;
    main.show();
    TForm2& document = Open(main, 1);
    main.UpdateMenus();
    QApplication::setActiveWindow(&main);
    // A field on a hidden tab cannot take the focus, so its tab is brought to the front first.
    main.Navigator().findChild<QTabWidget*>()->setCurrentIndex(2);
    for (const auto& [name, place] : {std::pair{"SpinEdit1", "7"}, {"SpinEdit2", "3"}}) {
        auto* const edit = main.Navigator().findChild<TSpinEdit*>(name);
        edit->setFocus();
        // Without the selection the typed digit would join the number already in the field instead
        // of replacing it.
        edit->selectAll();
        QTest::keyClicks(edit, place);
    }
    const TqzLayer& layer = document.qzImg->Layers[0];
    EXPECT_EQ(TPoint(layer.lx, layer.ly), TPoint(7, 3));
    document.docchanged = false;
}

TEST(Thumbnails, FitTheCanvasIntoTheCell)
{
    const auto document = std::make_unique<TqzImageVcl>();
    TqzImageVcl& img = *document;
    img.PicWidth = 400;
    img.PicHeight = 300;
    img.LayerCount = 1;
    img.Layers[0].Data = TBitmap(200, 100);
    img.Layers[0].mark8 = TBitmap(200, 100, 8);
    img.Layers[0].mark8.Fill(255);
    img.Layers[0].lx = 100;
    img.Layers[0].ly = 50;
    // The canvas of 400 x 300 fits a cell of 32 x 24 at 0.08. The layer from (100, 50) to (300,
    // 150) therefore covers 8, 4 to 24, 12.
    EXPECT_EQ(LayerBox(img, 0, CellOf(img)), (TRect{8, 4, 24, 12}));
    const QImage picture = LayerThumbnail(img, 0);
    // (8, 4) is the corner of the layer's box and shows black, (12, 8) lies inside it, and (7, 8)
    // is one pixel to its left and must stay transparent.
    EXPECT_EQ(picture.pixelColor(8, 4), Qt::black);
    EXPECT_EQ(picture.pixelColor(12, 8), Qt::white);
    EXPECT_EQ(picture.pixelColor(7, 8).alpha(), 0);
    // Only mark8 was filled, and that does not count as a mask for this picture.
    EXPECT_TRUE(MaskThumbnail(img, 0).isNull());

    img.PicWidth = 300;
    img.PicHeight = 400;
    // A tall canvas is limited by its height: 24 / 400 = 0.06 makes it 18 wide, and (32 - 18) / 2
    // = 7 centres it from 7 to 25.
    EXPECT_EQ(CellOf(img).Frame, (TRect{7, 0, 25, 24}));
}

TEST(LayersPalette, FollowsTheDocument)
{
    TForm1 main;
    main.show();
    auto* list = main.LayersPalette().findChild<QTreeWidget*>("Lv");
    auto* mode = main.LayersPalette().findChild<QComboBox*>("Cb1");
    EXPECT_FALSE(mode->isEnabled());
    TForm2& document = Open(main, 3);
    TqzImageVcl& img = *document.qzImg;
    // Joins the names from the top row down. The list runs against the layer index: with three
    // layers, row 0 is layer 2 and row 2 is the background.
    const auto Names = [&] {
        QStringList names;
        for (int row = 0; row < list->topLevelItemCount(); row++)
            names += list->topLevelItem(row)->text(1);
        return names.join(' ');
    };
    EXPECT_EQ(Names(), "L2 L1 背景图层");
    EXPECT_TRUE(list->topLevelItem(2)->isSelected());

    list->setCurrentItem(list->topLevelItem(0));
    EXPECT_EQ(img.CurrID, 2);

    // The menu, the list and the layer show one blend mode.
    main.RunItem("N405");
    EXPECT_EQ(img.Layers[2].AC, 32);
    EXPECT_EQ(mode->currentText(), "排除");
    EXPECT_TRUE(document.docchanged);
    // Changing the row refills the mode box for the background. That must not be taken for a
    // choice by the user, or layer 2 would lose its 32, which is checked below.
    list->setCurrentItem(list->topLevelItem(2));
    EXPECT_EQ(mode->currentText(), "正常");
    EXPECT_TRUE(main.Item("N66")->isChecked());
    EXPECT_EQ(img.Layers[2].AC, 32);
    main.LayersPalette().findChild<TSpinEdit*>("SpinEdit1")->SetValue(37);
    EXPECT_DOUBLE_EQ(img.Layers[0].Transparency, 0.37);
    // setSelected marks a second row without making it current. The opacity typed next has to
    // reach layer 0 and leave layer 1 at 1.
    list->topLevelItem(1)->setSelected(true); // beside the current one
    auto* const opacity = main.LayersPalette().findChild<TSpinEdit*>("SpinEdit1");
    QApplication::setActiveWindow(&main);
    opacity->setFocus();
    opacity->selectAll();
    QTest::keyClicks(opacity, "50");
    EXPECT_EQ(opacity->text(), "50");
    EXPECT_EQ(img.Layers[0].Transparency, 0.5);
    EXPECT_EQ(img.Layers[1].Transparency, 1);
    list->topLevelItem(1)->setSelected(false);

    // The eye hides a layer; the mask's picture opens its window.
    const auto Cell = [&](int row, int column) {
        // visualRect answers in coordinates of the viewport, so the mouse events are sent to the
        // viewport and not to the list.
        return list->visualRect(list->model()->index(row, column)).center();
    };
    const auto Click = [&](int row, int column) {
        QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, Cell(row, column));
    };
    Click(0, 0);
    EXPECT_FALSE(img.Layers[2].nShow);
    QTest::mouseDClick(list->viewport(), Qt::LeftButton, {}, Cell(0, 0)); // the second of two quick clicks
    EXPECT_TRUE(img.Layers[2].nShow);
    // The mask is put into the layer directly, so updateLayerMarkZoom has to be called before the
    // row can show its picture.
    img.Layers[0].Mark = TBitmap(8, 6);
    img.Layers[0].UseMark = true;
    main.updateLayerMarkZoom(0);
    EXPECT_FALSE(list->topLevelItem(2)->icon(2).isNull());
    // Row 2 is layer 0. Column 2 holds the mask's picture and opens its window, and a click on the
    // name in column 1 closes it again.
    Click(2, 2);
    EXPECT_TRUE(main.MaskThumbnail().isVisible());
    Click(2, 1);
    EXPECT_FALSE(main.MaskThumbnail().isVisible());

    // Moves L2 from the top to the bottom. The two layers it passes go up by one, and CurrID ends
    // at 0, the new index of the moved layer.
    main.kvReSetLayerIndex(2, 0);
    EXPECT_EQ(Names(), "L1 背景图层 L2");
    EXPECT_EQ(img.CurrID, 0);
    document.docchanged = false;
}

TEST(LayersPalette, LinksLayersInAFreeGroup)
{
    TForm1 main;
    main.show();
    TqzImageVcl& img = *Open(main, 4).qzImg;
    // Groups 1 and 2 are taken before the first link, so the new group has to be 3.
    img.Layers[1].nLayerGroup = 1;
    img.Layers[2].nLayerGroup = 2;
    auto* menu = main.LayersPalette().findChild<QMenu*>("PopupMenu6");
    const auto Toggle = [&](int layer) {
        Click(main.LayersPalette(), "SpeedButton9");
        // The last entries of the menu are the layers from the top down. Counting from the end
        // puts layer 0 last and makes entries above the layers irrelevant.
        menu->actions().at(menu->actions().size() - 1 - layer)->trigger();
        // trigger() runs an action without closing the menu that the click opened, so the menu is
        // closed by hand before the next round.
        menu->close();
    };
    Toggle(3);
    EXPECT_EQ(img.Layers[0].nLayerGroup, 3);
    EXPECT_EQ(img.Layers[3].nLayerGroup, 3);
    // The background is the current layer. Toggling it takes it out of the group, while layer 3
    // stays in 3.
    Toggle(0);
    EXPECT_EQ(img.Layers[0].nLayerGroup, 0);
    EXPECT_EQ(img.Layers[3].nLayerGroup, 3);
}

TEST(LayerProperties, RenameAndRasterise)
{
    TForm1 main;
    main.show();
    TqzLayer& layer = Open(main, 1).qzImg->Layers[0];
    layer.nType = lkText;
    DialogAnswer = [](QDialog& dialog) {
        dialog.show();
        // insert() replaces the selected text, so the old name has to be selected when the dialog
        // appears. Of the 17 characters 16 are kept, and the final g is dropped.
        dialog.findChild<QLineEdit*>("Edit1")->insert("0123456789abcdefg");
        dialog.findChild<QRadioButton*>("RB2")->click();
        return int(QDialog::Accepted);
    };
    main.RunItem("I4");
    EXPECT_EQ(layer.nName, "0123456789abcdef");
    EXPECT_EQ(layer.nType, lkRaster);
    EXPECT_EQ(main.LayersPalette().findChild<QTreeWidget*>("Lv")->topLevelItem(0)->text(1), layer.nName);
}

// 1366 x 768 pixels at scale 1.25 leave it that much beside a desktop panel.
TEST(MainWindow, FitsALowScreen)
{
    // 768 / 1.25 is about 614 units of height, so a limit of 550 leaves some 64 free.
    const TForm1 main;
    EXPECT_LE(main.minimumSizeHint().height(), 550);
}

TEST(MainWindow, OffersWhatTheDocumentAllows)
{
    TForm1 main;
    main.show();
    // The enabled state is refreshed by UpdateMenus, so it runs before each look. The checks of
    // the invert button rely on it too, as they follow a call of this lambda.
    const auto Enabled = [&](const char* name) {
        main.UpdateMenus();
        return main.Item(name)->isEnabled();
    };
    EXPECT_FALSE(Enabled("L3"));
    EXPECT_FALSE(Enabled("N66"));
    const auto* invert = main.ColorTable().findChild<QToolButton*>("Image3");
    EXPECT_FALSE(invert->isEnabled());
    TForm2& document = Open(main, 1);
    EXPECT_TRUE(Enabled("L3"));
    EXPECT_TRUE(Enabled("N66"));
    EXPECT_TRUE(invert->isEnabled());
    EXPECT_FALSE(Enabled("mnuNextWnd"));
    Open(main, 1);
    EXPECT_TRUE(Enabled("mnuNextWnd"));
    EXPECT_FALSE(IsMet(main, "selection"));
    EXPECT_FALSE(IsMet(main, "above"));
    EXPECT_EQ(main.Documents().size(), 2u);
    // Deleting a document has to take it off the main window's list as well, or the list would
    // keep a dangling pointer.
    delete &document;
    EXPECT_EQ(main.Documents().size(), 1u);

    main.RunItem("N14");
    EXPECT_TRUE(main.ColorTable().isHidden());
    main.RunItem("N14");
    EXPECT_FALSE(main.ColorTable().isHidden());
    // Closing the palette by itself, and not through the menu, must still clear the check mark of
    // its item.
    main.Navigator().close();
    EXPECT_FALSE(main.Item("V2")->isChecked());
    // The picture is emptied while the palette is closed, so one that is there after reopening can
    // only have been made by the reopening.
    main.Navigator().Image1->SetPicture({});
    main.RunItem("I2");
    EXPECT_TRUE(main.Item("I2")->isChecked());
    EXPECT_FALSE(main.Navigator().isHidden());
    EXPECT_FALSE(main.Navigator().Image1->PictureSize().isEmpty()); // it has caught up
}

TEST_F(WindowTest, HasNothingThatStaysGreyOrStandsTwice)
{
    // Watches the items through the whole test. An item may be grey in one state, and what counts
    // is the sum over the states shown below.
    TGreyItems grey(main, ":/shell/menus.tsv");
    Open({200, 100});
    document->setWindowTitle("甲");
    TakePlace(*img, *FullDocument());
    // The content was exchanged underneath the window, so the window has to be told before items
    // are judged by it.
    ShowChanges(*document, chCanvas);
    Choose(1);
    for (const char* item : {"C3", "N473", "N113", "U1"}) {
        main.RunItem(item);
        grey.Look();
    }
    img->SelRgn.nType = skPolygon;
    for (int layer = 0; layer < img->LayerCount; ++layer) {
        Choose(layer);
        grey.Look();
    }
    // Guards the two checks below: their lists would also be empty if the watcher had found no
    // items.
    EXPECT_GT(grey.Seen(), 500);
    EXPECT_EQ(grey.Names().join('\n').toStdString(), "");
    EXPECT_EQ(grey.Twins().join('\n').toStdString(), "");
}

TEST(ColorTable, KeepsRecentColorsInAFile)
{
    TForm1 main;
    TCor& colors = main.ColorTable();
    const auto before = colors.CustomCors;
    // A colour that is already in the table moves to the front. Slots 0 to 4 shift down by one to
    // fill the gap at 5, and slot 6 is not touched.
    colors.AddCustomColor(before[5]);
    EXPECT_EQ(colors.CustomCors[0], before[5]);
    EXPECT_EQ(colors.CustomCors[5], before[4]);
    EXPECT_EQ(colors.CustomCors[6], before[6]);
    // A new colour shifts the whole table, so slot 79 receives what was in 78 and the old last
    // colour drops out.
    colors.AddCustomColor(0x123456);
    EXPECT_EQ(colors.CustomCors[79], before[78]);

    colors.SaveCustomColor();
    QFile file(UserDataPath() + "CustomColors.dat");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    EXPECT_EQ(bytes.size(), 324);
    // The first colour, 0x123456, is stored with its low byte first, as 56 34 12 00.
    EXPECT_EQ(bytes.left(4).toHex(), "56341200");

    // Puts the old colours back, so that the comparison after loading can succeed only if the file
    // was really read.
    const auto saved = std::exchange(colors.CustomCors, before);
    colors.LoadCustomColor();
    EXPECT_EQ(colors.CustomCors, saved);
    // This file is four bytes shorter than a saved one. Loading has to refuse it and keep the
    // colours instead of filling them with zeros.
    ASSERT_TRUE(ReplaceFile(file.fileName(), QByteArray(320, 0)));
    colors.LoadCustomColor();
    EXPECT_EQ(colors.CustomCors, saved);
}

TEST(ColorTable, AppliesAStyleToTheSelectedLayers)
{
    TForm1 main;
    main.show();
    TForm2& document = Open(main, 3);
    TqzImageVcl& img = *document.qzImg;
    const QString folder = UserDataPath() + "LayerStyle/";
    ASSERT_TRUE(QDir().mkpath(folder));
    // The background serves only as the source of the style file. The style is applied later to
    // the two layers above it.
    img.Layers[0].nColorAdd = true;
    ASSERT_TRUE(SaveLayerStyle(img, 0, folder + "tint.style"));
    // The file was written after the window had been built, so the list has to be read again. The
    // entry shows the file's name without its ending, behind a >.
    main.ColorTable().UpdateStyleFileList();
    auto* styles = main.ColorTable().findChild<QListWidget*>("ListBox1");
    const auto found = styles->findItems(">tint", Qt::MatchExactly);
    ASSERT_EQ(found.size(), 1);

    auto* list = main.LayersPalette().findChild<QTreeWidget*>("Lv");
    list->clearSelection();
    list->topLevelItem(0)->setSelected(true);
    list->topLevelItem(1)->setSelected(true);
    const std::vector<int> selected = main.LayersPalette().SelectedLayers();
    styles->setCurrentItem(found[0]);
    // setCurrentItem does not send itemClicked, so the click is emitted by hand.
    emit styles->itemClicked(found[0]);
    EXPECT_TRUE(img.Layers[1].nColorAdd && img.Layers[2].nColorAdd);
    EXPECT_EQ(main.LayersPalette().SelectedLayers(), selected);
    EXPECT_TRUE(document.docchanged);
    document.docchanged = false;
}

TEST(Tips, ShowAsOftenAsTheListSays)
{
    // A copy of the test beside content of its own: other tests read the shipped list at the same time.
    if (!qEnvironmentVariableIsSet("OWN_CONTENT")) {
        const QString copy = UserDataPath() + "tips/test";
        ASSERT_TRUE(QDir().mkpath(UserDataPath() + "tips"));
        ASSERT_TRUE(QFile::copy(QCoreApplication::applicationFilePath(), copy));
        // The variable keeps the copy from starting a further copy, and the filter limits it to
        // this test. Its failures reach the outer run through the exit code.
        EXPECT_EQ(QProcess::execute(
                      "env", {"OWN_CONTENT=1", copy, "--gtest_brief=1", "--gtest_filter=Tips.ShowAs*"}),
                  0);
        return;
    }
    const QString root = ContentRootPath();
    ASSERT_TRUE(QDir().mkpath(root + "Help"));
    ASSERT_TRUE(ReplaceFile(root + "page.html", QByteArray("text")));
    ASSERT_TRUE(ReplaceFile(root + "Help/page.htm", QByteArray("text")));
    ASSERT_TRUE(ReplaceFile(root + "page.rtf",
                            QByteArray("{\\rtf1\\ansi{\\fonttbl{\\f0 Arial;}}\\f0\\fs20 te\\u120?t\\par}")));
    // The three entries name their pages in different ways: a path with a placeholder, an address
    // inside a help archive that must lead to the Help folder, and a plain RTF file. A limit of 2
    // showings applies to them.
    ASSERT_TRUE(ReplaceFile(root + "Help.ini",
                            QByteArray("[OPTION]\n每个帮助信息最多显示次数=2\n"
                                       "[Menu_层叠(&C)]\nfile=<%AppPath%>page.html\nType=2\n"
                                       "[Tool4]\nfile=mk:@MSITStore:kvimage.chm::/page.htm\nType=2\n"
                                       "[Tool33]\nfile=page.rtf\nType=1\n")));
    // The start page may ask for an update, but not before the window stands.
    ASSERT_TRUE(ReplaceFile(root + "tip.html", QByteArray("<title>upt</title>")));
    QStringList captions;
    DialogAnswer = [&](QDialog& dialog) {
        captions += dialog.windowTitle().right(3);
        EXPECT_EQ(dialog.findChild<QTextBrowser*>("Web1")->toPlainText(), "text");
        return int(QDialog::Accepted);
    };
    TForm1 main;
    QCoreApplication::processEvents();
    // Announced only after the events above have run, so a question that came before the window
    // was shown would meet no expected answer.
    ExpectMessage("软件需要升级", QMessageBox::No);
    main.show();
    EXPECT_TRUE(QTest::qWaitFor([] { return TAnswers::Expected.empty(); }));
    Open(main, 1);
    // The captions end in the number of showings left. With a limit of 2 they read 1 and then 0,
    // and the third run opens no dialog.
    for (int i = 0; i < 3; i++)
        main.RunItem("C1");
    EXPECT_EQ(captions, (QStringList{"1 次", "0 次"}));
    for (const int tool : {tcMove, tcZoom})
        main.SetToolCode(tool);
    // Two captions from the menu item and one for each of the two tools make 4.
    EXPECT_EQ(captions.size(), 4);
}

TEST(Tips, AreShippedForToolsAndCommands)
{
    TForm1 main;
    main.show();
    Open(main, 1);
    int pictures = 0;
    DialogAnswer = [&](QDialog& dialog) {
        pictures += !dialog.findChild<QLabel*>("Image1")->pixmap().isNull();
        return int(QDialog::Accepted);
    };
    // The showings are counted in the user's file. Setting them back to 0 keeps earlier runs from
    // having used up the tips.
    for (const char* tip : {"Tool6", "Menu_变换大小(&S)"})
        IniWriteInt(tip, "已显示次数", 0, UserDataPath() + "Help.ini");
    for (int i = 0; i < 2; i++) {
        main.SetToolCode(tcPolygonLasso);
        main.RunItem("ToolButton36"); // finds the tip of its menu item
    }
    // Two rounds over a tool and a command give 2 pictures and not 4, so the second round may add
    // none.
    EXPECT_EQ(pictures, 2);
}

// The text widget of the tips shows nothing at all when a page's head does not end.
TEST(Tips, CanShowEveryPageOfTheManual)
{
    const QFileInfoList pages = QDir(ContentRootPath() + "Help").entryInfoList({"*.htm", "*.html"});
    // Without this check the loop would pass unnoticed if the folder were missing or empty.
    EXPECT_FALSE(pages.empty());
    for (const QFileInfo& page : pages) {
        QTextBrowser view;
        view.setSource(QUrl::fromLocalFile(page.filePath()));
        EXPECT_FALSE(view.toPlainText().isEmpty()) << page.fileName().toStdString();
    }
}

// Three starts at once, as a file manager makes them.
TEST(Start, HandsFilesToOneEditor)
{
    QProcess starts[3];
    for (int i = 0; i < 3; i++) {
        const QString file = UserDataPath() + QString("picture %1.png").arg(i);
        QImage picture(8, 6, QImage::Format_RGB32);
        picture.fill(Qt::red);
        ASSERT_TRUE(picture.save(file));
        // The name contains a space and is split there, so the program receives the path in
        // several arguments and has to join them again.
        starts[i].start(ProgramPath() + "kvimage", file.split(' '));
    }
    const auto Ended = [&] {
        return std::ranges::count_if(
            starts, [](const QProcess& start) { return start.state() == QProcess::NotRunning; });
    };
    // Two of the three must hand over their file and end. The third remains as the editor and owns
    // the one linked window.
    EXPECT_TRUE(QTest::qWaitFor([&] { return Ended() >= 2; }, 60000));
    EXPECT_EQ(LinkedWindows().size(), 1u);
    for (QProcess& start : starts) {
        EXPECT_EQ(start.exitCode(), 0);
        // Ends the editor that is still running. ObeysAnotherProcess takes the first linked window
        // it finds, so none may be left over.
        start.kill();
        start.waitForFinished();
    }
}

TEST(Start, ObeysAnotherProcess)
{
    QImage picture(8, 6, QImage::Format_RGB32);
    picture.fill(Qt::red);
    const QString frame = GetTempDir() + "IMG_EDIT.bmpt";
    // The ending .bmpt names no format that Qt knows, so BMP is given explicitly here and when the
    // file is read back.
    ASSERT_TRUE(picture.save(frame, "BMP"));
    QProcess editor;
    editor.start(ProgramPath() + "kvimage", QStringList());
    // The editor needs time to start, and its window can be addressed only once it is in the list.
    ASSERT_TRUE(QTest::qWaitFor([] { return !LinkedWindows().empty(); }, 60000));
    const TLinkedWindow window = LinkedWindows()[0];
    EXPECT_TRUE(ExecuteMacro(window, "[openfile][" + frame + "]"));
    EXPECT_EQ(SendCustomMessage(window, 101, 4), 100);
    // The reply to the message before is just a number. The path of the picture is fetched from
    // the mailbox afterwards.
    const QString copy = ReadMailbox(window);
    EXPECT_EQ(QImage(copy).size(), picture.size());
    // The frame is deleted so that the file read below must have been written by the editor in
    // answer to the next message.
    QFile::remove(frame);
    EXPECT_EQ(SendCustomMessage(window, 100, 200), 100);
    EXPECT_EQ(QImage(frame, "BMP").pixel(0, 0), picture.pixel(0, 0));
    EXPECT_TRUE(ExecuteMacro(window, "Exit"));
    EXPECT_TRUE(editor.waitForFinished());
    EXPECT_EQ(editor.exitStatus(), QProcess::NormalExit);
    // The editor has to remove the copy it made for the mailbox when it exits.
    EXPECT_FALSE(QFile::exists(copy));
}

TEST(Start, RegistersFileTypesForTheUser)
{
    const QString config = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    const QString list = config + "/mimeapps.list";
    // The png entry already lists this program behind another one. Switching png off must take out
    // just the program and leave the other in place.
    ASSERT_TRUE(
        ReplaceFile(list, QByteArray("[Added Associations]\nimage/png=other.desktop;kvimage.desktop;\n")));
    // These flags turn on bmp and gif and leave jpeg and png off, as the checks below show.
    ASSERT_TRUE(ApplyAssociationFlags("1010"));
    const auto Programs = [&](const char* type) {
        return TIni(list).Value("Added Associations", type).value_or("");
    };
    EXPECT_EQ(Programs("image/bmp"), "kvimage.desktop;");
    EXPECT_EQ(Programs("image/jpeg"), "");
    EXPECT_EQ(Programs("image/gif"), "kvimage.desktop;");
    EXPECT_EQ(Programs("image/png"), "other.desktop;");
    const QString entry =
        QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation) + "/kvimage.desktop";
    EXPECT_EQ(IniReadStr("Desktop Entry", "MimeType", {}, entry), "image/bmp;image/gif;");
    const QString icon = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) +
                         "/icons/hicolor/scalable/apps/" + IniReadStr("Desktop Entry", "Icon", {}, entry) +
                         ".svg";
    EXPECT_FALSE(QIcon(icon).pixmap(48).isNull());
    // A single 0 is shorter than the four flags above, and the missing ones must count as off.
    // With no type left, the desktop entry and its icon go too.
    ASSERT_TRUE(ApplyAssociationFlags("0"));
    EXPECT_FALSE(QFile::exists(entry) || QFile::exists(icon));
    // In the Exec line of a desktop entry a percent sign is doubled, since a single one begins a
    // field code. The quote and the dollar get two backslashes, one for the quoting and one for
    // the string escape.
    EXPECT_EQ(QuotedCommand("/a b/100%\"$x"), "\"/a b/100%%\\\\\"\\\\$x\"");
}

TEST(MainWindow, ForwardsKeysThatNoEntryUses)
{
    TForm1 main;
    ToolTipHidden = true;
    main.show();
    const TqzImageVcl& img = *Open(main, 1).qzImg;
    QApplication::setActiveWindow(&main);

    auto* list = main.LayersPalette().findChild<QTreeWidget*>("Lv");
    list->setFocus();
    main.SetToolCode(8);
    // Ctrl+B is not the tool key B, so the tool must stay at 8 until the plain key arrives.
    QTest::keyClick(list, Qt::Key_B, Qt::ControlModifier);
    EXPECT_EQ(main.ToolCode(), 8);
    QTest::keyClick(list, Qt::Key_B);
    EXPECT_EQ(main.ToolCode(), 21);

    // A text field keeps all keys, a number field only those that edit numbers.
    main.OptionBar().Control<QCheckBox>("opnCk16")->setChecked(true);
    auto* const angle = main.OptionBar().Control<QComboBox>("opnCb8");
    angle->setFocus();
    ASSERT_TRUE(angle->hasFocus());
    QTest::keyClick(angle, Qt::Key_E);
    EXPECT_EQ(main.ToolCode(), 21);

    auto* entry = main.OptionBar().Control<TSpinEdit>("opnEdit4");
    main.SetToolCode(8);
    entry->setFocus();
    ASSERT_TRUE(entry->hasFocus());
    // Ctrl+A selects the number, 3 replaces it and Up makes it 4. The field uses these keys
    // itself, so Ctrl+A must not select anything in the picture.
    QTest::keyClick(entry, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClick(entry, Qt::Key_3);
    QTest::keyClick(entry, Qt::Key_Up);
    EXPECT_EQ(entry->Value(), 4);
    EXPECT_FALSE(img.SelRgn.nSeled);
    main.RunItem("A3Click");
    main.RunItem("N113");
    // Qt does not fire the shortcut of a disabled action, so the items are refreshed before
    // Ctrl+Z. The key has to pass through the number field and bring the selection back.
    main.UpdateMenus();
    QTest::keyClick(entry, Qt::Key_Z, Qt::ControlModifier);
    EXPECT_TRUE(img.SelRgn.nSeled);
    main.Tools().SetForeColor(0x123456);
    QTest::keyClick(entry, Qt::Key_D);
    EXPECT_EQ(main.Tools().ForeColor(), clBlack);
    QTest::keyClick(entry, Qt::Key_B);
    EXPECT_EQ(main.ToolCode(), 21);
    EXPECT_TRUE(main.ActiveDocument()->isAncestorOf(QApplication::focusWidget())); // its field is hidden
    // B has hidden the panel with the number field. Tool 8 shows it again, so that the field can
    // take the focus in the loop below.
    main.SetToolCode(8);

    // Space and a drag move the view, whatever has the focus.
    QWidget* const view = main.ActiveDocument()->View().viewport();
    auto* const modes = main.LayersPalette().findChild<QComboBox*>("Cb1");
    for (QWidget* const focus : std::initializer_list<QWidget*>{entry, list, modes}) {
        focus->setFocus();
        // Space would open the list of a combo box or act on the row of a list, so the window has
        // to catch it before the focused widget does.
        QTest::keyPress(focus, Qt::Key_Space);
        EXPECT_FALSE(QApplication::activePopupWidget());
        QTest::mousePress(view, Qt::LeftButton);
        EXPECT_EQ(view->cursor().shape(), Qt::ClosedHandCursor);
        QTest::mouseRelease(view, Qt::LeftButton);
        // The release goes to the same widget, so the next round does not begin with the space bar
        // still held.
        QTest::keyRelease(focus, Qt::Key_Space);
    }

    QDialog other(&main); // not modal
    other.show();
    QApplication::setActiveWindow(&other);
    QTest::keyClick(&other, Qt::Key_M);
    EXPECT_EQ(main.ToolCode(), 8);

    // Nothing is active after some dialogs. Without an active window the menu bar would keep the focus.
    other.close();
    QApplication::setActiveWindow(nullptr);
    QTest::keyClick(view, Qt::Key_Alt);
    EXPECT_EQ(QApplication::activeWindow(), &main);
}

TEST(Toolbox, CanBeDraggedByAFreeSpot)
{
    TForm1 main;
    main.show();
    auto* const spot = main.Tools().findChild<QWidget*>("Panel2");
    QTest::mousePress(spot, Qt::LeftButton);
    QTest::mouseMove(spot, {200, 200});
    // Checked before the release, so the palette must come loose during the drag and not at its
    // end.
    EXPECT_TRUE(main.Tools().isFloating());
    QTest::mouseRelease(spot, Qt::LeftButton, {}, {200, 200});
}

TEST(MainWindow, KeepsTheDocumentWhenTheFocusMovesOn)
{
    TForm1 main;
    main.show();
    Open(main, 1);
    const TForm2& last = Open(main, 1);
    QApplication::setActiveWindow(&main);
    main.LayersPalette().findChild<QTreeWidget*>("Lv")->setFocus();
    for (int i = 0; i < 30; i++) {
        // The focus is asked for again in each round, because the previous Tab has moved it.
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        ASSERT_EQ(main.ActiveDocument(), &last);
    }
}

TEST(Toolbox, StaysInPlaceUnderASecondRowOfOptions)
{
    TForm1 main;
    ToolTipHidden = true;
    main.show();
    const int top = main.Tools().y();
    main.SetToolCode(tcLighten);
    // Qt puts off layout work to the event loop. Without this call the toolbox would still be at
    // its old place, even if the second row pushed it down.
    QCoreApplication::processEvents();
    EXPECT_TRUE(main.OptionBar().Control("opnEdit10")->isVisible());
    EXPECT_EQ(main.Tools().y(), top);
}

TEST(MainWindow, ClosesAListThatHasDroppedDown)
{
    TForm1 main;
    main.show();
    QListWidget list(&main);
    list.setWindowFlags(Qt::Popup);
    list.show();
    QTest::mousePress(&list, Qt::LeftButton, {}, {10, 10});
    EXPECT_TRUE(list.isVisible());
    // An open popup also receives presses outside its area. The negative position stands for such
    // a press and must close the list, unlike the one inside.
    QTest::mousePress(&list, Qt::LeftButton, {}, {-10, -10});
    EXPECT_FALSE(list.isVisible());
    list.show();
    QTest::keyClick(&list, Qt::Key_Escape);
    EXPECT_FALSE(list.isVisible());
}

TEST(MainWindow, TakesPalettesBackInTheirOrder)
{
    TForm1 main;
    main.resize(1366, 768);
    main.show();
    for (TPaletteWindow* palette :
         std::initializer_list<TPaletteWindow*>{&main.Navigator(), &main.ColorTable()}) {
        palette->setFloating(true);
        // Docking and undocking settle in the event loop, so positions are read only after a short
        // wait.
        QTest::qWait(20);
        palette->setFloating(false);
        QTest::qWait(20);
        // The order from top to bottom is navigator, colour table, layers. The layers palette must
        // also stay taller than the colour table and not lose its height to the returning one.
        EXPECT_LT(main.Navigator().y(), main.ColorTable().y());
        EXPECT_LT(main.ColorTable().y(), main.LayersPalette().y());
        EXPECT_GT(main.LayersPalette().height(), main.ColorTable().height());
    }
}
