/*
 * Exercises the layer style dialog from opening to OK or Cancel, on one small layer of a real
 * document. Run opens the dialog and calls the test's function while it is open, which moves
 * sliders and presses buttons through The, On, Slide and Pick. Changes show in the layer while the
 * dialog is open, and State turns settings and picture into one hash, so tests compare the layer
 * before, during and after a visit. Steps() tells whether a visit left an undo step. The dialog
 * may put off its work to the event loop, so State lets pending events run first.
 */
#include "formats/curve_file.h"
#include "layerstyle/layer_style.h"
#include "layerstyle/style_file.h"
#include "paint/gradient_list.h"
#include "paint/pattern_list.h"
#include "shell/color_table.h"
#include "styledialog/settings_page.h"
#include "support/window_test.h"
#include "ui/content_list.h"

#include <QBuffer>
#include <QClipboard>
#include <QCryptographicHash>

using namespace kvimage;

class StyleDialog : public WindowTest
{
protected:
    // Puts a layer of 60 x 40 pixels at index 1 and makes it current, because the tests address
    // index 1 while State saves CurrID. The change mark is cleared so that a test can prove that
    // the dialog did not set it.
    StyleDialog()
    {
        TBitmap square(60, 40);
        square.FillColor(0x804020);
        img->AddLayerFromBitmap(square);
        img->MoveLayer(1, 70, 30, false);
        main.UpdateLayerList();
        Choose(1);
        document->docchanged = false;
    }

    // Opens the dialog on a page, lets user act in it and closes it with answer. EditLayerStyle
    // must have ended when Run returns, since the callback refers to Run's parameters.
    void Run(
        TStylePage page, const std::function<void()>& user = [] {}, int answer = QDialog::Accepted)
    {
        DialogAnswer = [&](QDialog& shown) {
            // One callback serves three kinds of dialog: the question for a name gets the text in
            // typed, an editor opened from the style dialog gets innerAnswer, and the style dialog
            // itself runs the test's function.
            if (shown.objectName() == "TTextQuestion") {
                shown.findChild<QLineEdit*>("Edit1")->setText(typed);
                return int(QDialog::Accepted);
            }
            if (shown.objectName() != "TForm63")
                return innerAnswer;
            // Set before user runs, because the lookup helpers search in it. The pointer is good
            // only while the dialog is open.
            dialog = &shown;
            user();
            return answer;
        };
        EditLayerStyle(main, page);
    }
    template <class T> T* The(const QString& name) const { return dialog->findChild<T*>(name); }
    // Object names count the pages from 1 and TStylePage from 0, so page 2 is found as Page3.
    TSettingsPage* Page(int page) const { return The<TSettingsPage>(QString("Page%1").arg(page + 1)); }
    template <class T> T* On(int page, const QString& name) const { return Page(page)->findChild<T*>(name); }
    // A slider reports only a real change, so setting the value it already has triggers nothing.
    void Slide(int page, const QString& name, int value) const { On<QSlider>(page, name)->setValue(value); }
    void Pick(const QString& style) const
    {
        // The entry becomes current without a click being sent, so picking the entry that is
        // already current has no effect.
        auto* list = The<QListWidget>("Styles");
        list->setCurrentItem(list->findItems(style, Qt::MatchExactly).value(0));
    }

    TqzLayer& Layer() const { return img->Layers[1]; }
    // The settings and the picture that they give.
    QByteArray State() const
    {
        // Builds what the sliders have left pending. Some tests call State for this effect alone.
        QCoreApplication::processEvents();
        QBuffer buffer;
        buffer.open(QIODevice::WriteOnly);
        SaveLayerStyleToStream(*img, img->CurrID, buffer);
        img->UpdateShowBmp();
        // In this format a row has no padding bytes, which could differ between equal pictures and
        // upset the hash.
        const QImage picture = img->ShowBmp.View().convertToFormat(QImage::Format_RGB32);
        return QCryptographicHash::hash(
            buffer.data() + QByteArrayView(picture.constBits(), picture.sizeInBytes()).toByteArray(),
            QCryptographicHash::Md5);
    }

    QDialog* dialog = nullptr;
    QString typed;
    int innerAnswer = QDialog::Rejected; // for the editors that the dialog opens
};

TEST_F(StyleDialog, EachEffectEqualsItsOperation)
{
    // The first stored gradient and the picker's own pattern are what the pages start with, so the
    // direct calls below use the same.
    const TGradient first = StoredGradients().front();
    const TBitmap tile = TPatternPicker(nullptr).Pattern();
    // Each row moves one slider to 20 and names the direct call that should give the same layer.
    // The 20 stands there in the place of that slider, and the other numbers are the page's
    // starting values.
    const struct
    {
        TStylePage page;
        const char* slider;
        std::function<bool()> expected;
    } cases[] = {
        {spShadow, "X", [&] { return SetLayerProjection1(*img, 1, 9, 60, 20, 5, 0, 8, 0, {}); }},
        {spInnerShadow, "Size", [&] { return SetLayerInnerProjection(*img, 1, 9, 60, 5, 5, 0, 20, 0, {}); }},
        {spOuterGlow, "Spread", [&] { return SetLayerOutLight(*img, 1, 0, 75, 20, 12, 0x66E0FF, {}); }},
        {spInnerGlow, "Opacity", [&] { return SetLayerInnerLight(*img, 1, 0, 20, 0, 12, 0x66E0FF, {}); }},
        {spBevel, "Y",
         [&] { return SetLayerInnerBevel(*img, 1, 16, 9, 75, 60, 5, 20, 0, 5, clWhite, 0, {}); }},
        {spGradient, "Angle", [&] { return SetLayerShade(*img, 1, 0, 100, 1, first, false, 20); }},
        {spPattern, "Opacity", [&] { return SetLayerDesign(*img, 1, 0, 20, tile); }},
        {spStroke, "Spread", [&] { return SetLayerDrawFrame(*img, 1, 0, 100, 20, 3, 0xFF, {}); }},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.page);
        // Taken anew in each round, because the direct call at the end is not undone and the
        // effects pile up on the layer.
        const QByteArray before = State();
        QByteArray previewed;
        Run(
            one.page,
            [&] {
                Slide(one.page, one.slider, 20);
                previewed = State();
            },
            QDialog::Rejected);
        // The rejected dialog must leave no trace before the direct call is made. Otherwise a
        // leftover of the preview could make both states equal.
        EXPECT_EQ(State(), before);
        ASSERT_TRUE(one.expected());
        EXPECT_EQ(State(), previewed);
    }
    EXPECT_EQ(Steps(), 0);
    EXPECT_FALSE(document->docchanged);
}

TEST_F(StyleDialog, ShippedStylesSurviveAVisit)
{
    for (const TContentFile& style : ListContent("LayerStyle", {"*.style"})) {
        SCOPED_TRACE(style.Title().toStdString());
        ASSERT_TRUE(LoadLayerStyle(*img, 1, style.Path));
        const QByteArray before = State();
        Run(spStyles, [&] {
            // Switching an effect off and on builds it from what its page holds.
            for (int page = spShadow; page <= spStroke; ++page)
                if (auto* box = The<QCheckBox>(QString("Ck%1").arg(page + 1)); box->isChecked()) {
                    box->click();
                    EXPECT_NE(State(), before);
                    box->click();
                    EXPECT_EQ(State(), before) << page;
                }
        });
        // Run answers with OK here, yet a visit that ends where it began must change nothing and,
        // as checked below, add no undo step.
        EXPECT_EQ(State(), before);
    }
    EXPECT_EQ(Steps(), 0);
}

TEST_F(StyleDialog, OkIsOneExactStepAndCancelNone)
{
    const QByteArray before = State();
    // Touches several pages besides the one that is opened, so OK and Cancel have to cover the
    // whole dialog.
    const auto edit = [&] {
        Pick("黄金");
        On<QComboBox>(spBlending, "Cb1")->setCurrentIndex(9);
        Slide(spBlending, "Tb1", 40);
        On<QRadioButton>(spStroke, "UseGradient")->click();
        Slide(spStroke, "Size", 7);
    };
    Run(spColor, edit, QDialog::Rejected);
    EXPECT_EQ(State(), before);
    Run(spColor, edit);
    // The style, the blend mode, the opacity and both stroke settings together make a single step.
    EXPECT_EQ(Steps(), 1);
    EXPECT_EQ(Layer().AC, 9);
    EXPECT_EQ(Layer().Transparency, 0.4);
    EXPECT_TRUE(Layer().nDrawFrame && Layer().nShadeFrameAdd);
    // The size was moved after the gradient had been switched on, so the gradient's bitmap must
    // have been rebuilt to match the wider frame.
    EXPECT_EQ(Layer().nShadeFrameBmp.Width(), Layer().nDrawFrameBmp.Width());
    const QByteArray after = State();
    document->UnDoHistory();
    EXPECT_EQ(State(), before);
    document->ReDoHistory();
    EXPECT_EQ(State(), after);
}

TEST_F(StyleDialog, OnlyTheNewestValueIsBuilt)
{
    Run(spShadow, [&] {
        for (int size = 10; size <= 30; ++size)
            Slide(spShadow, "Size", size);
        // No events have run since the first move, so the layer still has the 8 it started with
        // and none of the 21 values has been built.
        EXPECT_EQ(Layer().nProjectionset.nSize, 8);
    });
    // OK has to build the value that is still pending, or the last move before closing would be
    // lost.
    EXPECT_EQ(Layer().nProjectionset.nSize, 30);
}

TEST_F(StyleDialog, ContoursStartStraightAndFitTheRecord)
{
    Run(spShadow, [&] { On<QCheckBox>(spShadow, "UseContour")->click(); });
    EXPECT_EQ(Layer().nProjectionset.nPtsCnt, 2);
    // Two points make a straight line, on which 200 maps to 200.
    EXPECT_EQ(Layer().nProjectionset.nRGBV[200], 200);

    TToneCurve curve{{}};
    // 80 points with x from 0 to 237 and y jumping between 0 and 90.
    for (int i = 0; i < 80; ++i)
        curve.Points.push_back({3 * i, i % 2 * 90});
    TStyleValues values;
    values.SetContour(curve);
    // The table comes from the full curve, while the list of points is cut to 51. Its last point
    // is still the curve's end, 3 * 79 = 237.
    EXPECT_EQ(values.Table, curve.Table());
    ASSERT_EQ(values.Points.size(), 51u);
    EXPECT_EQ(values.Points.back().x, 237);
}

TEST_F(StyleDialog, OwnStopsOutliveACancelledEditor)
{
    const TGradient own{{.Color = 0x123456, .Length = 1}, {.Color = 0x654321}};
    SetLayerShade(*img, 1, 0, 100, 0, own, false, 0);
    Run(spGradient, [&] {
        auto* list = On<QComboBox>(spGradient, "Stops");
        // setCurrentIndex does not send activated, so it is emitted by hand. The editor that opens
        // is cancelled through innerAnswer, and the list has to fall back to the layer's own
        // stops.
        list->setCurrentIndex(NewGradientEntry);
        emit list->activated(NewGradientEntry);
        EXPECT_TRUE(SameGradient(ChosenGradient(*list).value_or(TGradient()), own));
    });
    EXPECT_EQ(Steps(), 0);
}

TEST_F(StyleDialog, PatternScalesFromTheTileAndKeepsItsLastGoodState)
{
    SetLayerDesign(*img, 1, 0, 100, TBitmap(1500, 1000));
    Run(spPattern, [&] {
        for (const int scale : {1, 10}) {
            // Scale 10 must give 1500 * 10 / 100 = 150. Working from the bitmap left by scale 1,
            // which is 15 wide, would give less than two pixels.
            Slide(spPattern, "Scale", scale);
            State();
            EXPECT_EQ(Layer().nDesignBmp.Width(), 15 * scale);
        }
        const QByteArray good = State();
        ExpectMessage("设置图层样式失败！");
        // Ten times the tile would be 15000 x 10000 pixels, which is refused with the message.
        // State below sets off the attempt, and slider and layer must return to scale 10.
        Slide(spPattern, "Scale", 1000);
        EXPECT_EQ(State(), good);
        EXPECT_EQ(On<QSlider>(spPattern, "Scale")->value(), 10);
        QGuiApplication::clipboard()->setText("text");
        ExpectMessage("剪贴板中没有图像");
        The<QPushButton>("FromClipboard")->click();
        EXPECT_EQ(State(), good);
    });
}

TEST_F(StyleDialog, SavesUnderPlainNamesOnly)
{
    const QString file = UserFolder("LayerStyle") + "mine.style";
    // Removes the file however the test ends, so the style does not turn up in the lists of later
    // tests.
    const auto cleanup = qScopeGuard([&] { QFile::remove(file); });
    Run(spShadow, [&] {
        const auto save = [&](const QString& name) {
            typed = name;
            The<QPushButton>("SaveStyle")->click();
        };
        ExpectMessage("请输入正确的文件名。");
        // A name that leads out of the folder must be refused with the message and save nothing.
        save("../mine");
        save("mine");
        const QByteArray saved = State();
        EXPECT_EQ(main.ColorTable()
                      .findChild<QListWidget*>("ListBox1")
                      ->findItems(">mine", Qt::MatchExactly)
                      .size(),
                  1);
        Pick("无样式");
        EXPECT_FALSE(Layer().nProjection);
        // The layer has no style at this point, so an overwrite despite the No would show when the
        // entry is picked again below.
        ExpectMessage("已存在", QMessageBox::No);
        save("mine");
        Pick(">mine");
        EXPECT_EQ(State(), saved);

        // Leaves the entry first, so that picking it again is a change and loads the shortened
        // file. After the failure the layer must still be without a shadow.
        Pick("无样式");
        QFile::resize(file, 100);
        ExpectMessage("载入样式失败！");
        Pick(">mine");
        EXPECT_FALSE(Layer().nProjection);
    });
}

TEST_F(StyleDialog, AnAdjustmentLayerGetsNoEffects)
{
    Layer().nType = lkInvert;
    Run(spShadow, [&] {
        // The shadow page was asked for, but the button checked is Label2, Label3 is disabled, and
        // the layer receives no shadow.
        EXPECT_TRUE(The<QPushButton>("Label2")->isChecked());
        EXPECT_FALSE(The<QPushButton>("Label3")->isEnabled());
        EXPECT_FALSE(Layer().nProjection);
    });
    EXPECT_EQ(Steps(), 0);
}

TEST_F(StyleDialog, ContoursFromListAndEditorReachTheLayer)
{
    // The first curve file corresponds to entry 0 of the contour list, which is chosen below.
    const TToneCurve preset = *kvLoadCurveFromFile(ListContent("Curve", {"*.cve"}).front().Path);
    Run(spStroke, [&] {
        auto* list = On<QComboBox>(spStroke, "Contour");
        list->setCurrentIndex(0);
        emit list->activated(0);
    });
    EXPECT_TRUE(Layer().nDrawFrameSet.nUseCurve);
    EXPECT_EQ(Layer().nDrawFrameSet.nPtsCnt, int(preset.Points.size()));
    EXPECT_TRUE(std::ranges::equal(preset.Table(), std::span(Layer().nDrawFrameSet.nRGBV, 256)));

    Run(spBevel, [&] {
        innerAnswer = QDialog::Accepted;
        // The editor is accepted unchanged and hands back a straight contour. The box for using a
        // contour was not clicked, so choosing one has to switch it on.
        On<QPushButton>(spBevel, "EditContour")->click();
    });
    EXPECT_TRUE(Layer().nInnerBevelSet.nUseCurve);
    EXPECT_EQ(Layer().nInnerBevelSet.nRGBV[200], 200);
}

TEST_F(StyleDialog, AnOwnContourComesBackAfterAPreset)
{
    const TToneCurve own{{{0, 255}, {77, 31}, {255, 0}}};
    TStyleValues values = ReadValues(Layer(), spShadow);
    values.On = values.UseContour = true;
    values.SetContour(own);
    ASSERT_TRUE(ApplyValues(*img, 1, spShadow, {}, values));
    Run(spShadow, [&] {
        auto* const list = On<QComboBox>(spShadow, "Contour");
        // Picks a preset and then the entry for the current choice. Its position is looked up
        // once, before the preset is chosen, so it must still be valid afterwards.
        for (const int entry : {0, list->findText("当前选择")}) {
            list->setCurrentIndex(entry);
            emit list->activated(entry);
        }
    });
    EXPECT_EQ(Layer().nProjectionset.nPtsCnt, 3);
    EXPECT_TRUE(std::ranges::equal(own.Table(), std::span(Layer().nProjectionset.nRGBV, 256)));
}

TEST_F(StyleDialog, TheToolboxColoursMakeAGradientInEveryDirection)
{
    Run(spGradient, [&] {
        On<QComboBox>(spGradient, "GradientType")->setCurrentIndex(4);
        auto* const list = On<QComboBox>(spGradient, "Stops");
        list->setCurrentIndex(ToolboxGradientEntry);
        emit list->activated(ToolboxGradientEntry);
    });
    const TBitmap& picture = Layer().nShadeAddBmp;
    // Compares points two pixels in from opposite corners. They would be equal if this gradient
    // type left the bitmap in one colour.
    EXPECT_NE(picture.Color(2, 2), picture.Color(picture.Width() - 3, picture.Height() - 3));
}

TEST_F(StyleDialog, TakesAPatternFromTheClipboard)
{
    QImage picture(7, 5, QImage::Format_RGB32);
    picture.fill(Qt::green);
    QGuiApplication::clipboard()->setImage(picture);
    Run(spStyles, [&] { The<QPushButton>("FromClipboard")->click(); });
    EXPECT_TRUE(Layer().nDesignAdd);
    // The width is still 7, so the picture is used at its own size, and the button has switched
    // the pattern on as well.
    EXPECT_EQ(Layer().nDesignBmp.Width(), 7);
}

TEST_F(StyleDialog, ReportsAFailedWrite)
{
    const QString blocked = UserFolder("LayerStyle") + "blocked.style";
    // A folder with the style's file name makes the program ask about overwriting and then makes
    // the write fail, even for a user with full rights.
    QDir().mkpath(blocked);
    typed = "blocked";
    ExpectMessage("已存在", QMessageBox::Yes);
    ExpectMessage("保存图层样式失败！");
    Run(spStyles, [&] { The<QPushButton>("SaveStyle")->click(); });
    QDir().rmdir(blocked);
}
