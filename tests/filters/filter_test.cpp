/*
 * Drives menu commands through their real dialogs and compares the outcome with a table of known
 * results. The constructor hooks into messages and dialogs: a message is recorded and answered, a
 * dialog goes to Open(), which hands it to the function in `next` or else plays the pending
 * `words` on it. Both members are shared by nested dialogs, which is how one line of words can
 * serve several. Load() must come before a run, since it resets picture, colours, settings,
 * history and messages.
 */
#include "filters/filter_test.h"

#include "formats/gradient_file.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/toolbox.h"
#include "ui/color_swatch.h"
#include "ui/controls.h"

#include <QColorDialog>

using namespace kvimage;

static void Close(QDialog& dialog, bool ok)
{
    // Goes through accept() and reject(), which a dialog may override, so it can still be visible
    // afterwards.
    ok ? dialog.accept() : dialog.reject();
}

FilterTest::FilterTest()
{
    MessageAnswer = [this](const QString& text) {
        messages << text;
        return int(QMessageBox::Yes);
    };
    DialogAnswer = [this](QDialog& dialog) { return Open(dialog); };
}

void FilterTest::Load(const QString& input)
{
    TScene scene({}, input, {});
    img->FreePicLayers();
    img->CreatePicLayers(false, clWhite, 24, scene.img.PicWidth, scene.img.PicHeight);
    // Swapped, not copied: the scene takes over the blank layers made above and the document gets
    // the scene's.
    std::swap_ranges(img->Layers, img->Layers + scene.img.LayerCount, scene.img.Layers);
    img->LayerCount = scene.img.LayerCount;
    img->CurrID = scene.img.CurrID;
    img->SelRgn = scene.img.SelRgn;
    // Options missing from the input get a fixed default, so values from an earlier run can't leak
    // into this one.
    main.Tools().SetForeColor(TScene::ColorFrom(scene.options.value("FrCor", "#000000")));
    main.Tools().SetBackColor(TScene::ColorFrom(scene.options.value("BkCor", "#FFFFFF")));
    for (const char* name : {"AutoLevelsLow", "AutoLevelsHigh"})
        SetSetting("Option", name, scene.options.value(name, "20").toInt());
    ShowChanges(*document, chCanvas);
    // Cleared after the picture is in place, so that setting it up counts neither as a step nor as
    // a change. With HistoryCurID at -1, Steps() is empty.
    document->History().HistoryList.clear();
    document->History().HistoryCurID = -1;
    document->docchanged = false;
    messages.clear();
}

QStringList FilterTest::Steps() const
{
    QStringList names;
    // HistoryCurID is the index of the current step and is included; entries behind it, such as
    // undone ones, are left out.
    for (int i = 0; i <= document->History().HistoryCurID; ++i)
        names << document->History().HistoryList[i].name;
    return names;
}

void FilterTest::Trigger(const QString& handler)
{
    if (handler == "OpnCB5Click") { // no menu item: the first entry of the gradient list
        auto* const list = main.findChild<QComboBox*>("OpnCB5");
        list->setCurrentIndex(0);
        // Needed because setCurrentIndex() alone does not emit activated().
        emit list->activated(0);
    } else {
        const THandler* const command = FindCommand(handler);
        ASSERT_TRUE(command) << handler.toStdString();
        // Some handlers ask which item was clicked.
        const QScopedValueRollback sender(RunningItem, main.Item(handler.chopped(qstrlen("Click"))));
        (*command)(main);
    }
}

void FilterTest::Answer(const std::function<bool(QDialog&)>& use)
{
    // There is room for one function. Open() takes it out, so it serves a single dialog.
    next = use;
}

void FilterTest::Run(const QString& handler, const std::function<bool(QDialog&)>& use)
{
    Answer(use);
    Trigger(handler);
    // The exchange also empties `next`, so a function that was not used can't answer a dialog of a
    // later run.
    EXPECT_FALSE(std::exchange(next, {})) << "no dialog opened";
}

void FilterTest::Run(const QString& handler, const QString& text)
{
    words = text.split(' ', Qt::SkipEmptyParts);
    Trigger(handler);
    // Words are left over when no dialog opened or when it closed too early; comparing text prints
    // which ones.
    EXPECT_EQ(words.join(' ').toStdString(), "") << "no dialog took these words";
}

void FilterTest::Do(QDialog& dialog, const QString& text)
{
    // Plays on a dialog that is already open and does not close it unless a word says so; the
    // caller decides on OK.
    words = text.split(' ', Qt::SkipEmptyParts);
    Play(dialog);
}

int FilterTest::Open(QDialog& dialog)
{
    dialog.setModal(true); // else the main window's shortcuts take its keys
    dialog.show();
    QCoreApplication::processEvents();
    bool ok = true;
    // `next` is emptied before the call, so that `use` can set an answer for a dialog it opens
    // itself.
    if (const auto use = std::exchange(next, {}))
        ok = use(dialog);
    else
        Play(dialog);
    // After close=cancel the dialog is hidden while `ok` is still true; closing it again would
    // turn the cancel into an OK.
    if (dialog.isVisible())
        Close(dialog, ok);
    return dialog.result();
}

void FilterTest::Play(QDialog& dialog)
{
    // A click may open another dialog, which runs Open() and this loop again on the same list
    // before the click returns. In "Button1=click Edit1=x close=ok TB=5", the inner dialog takes
    // Edit1 and close, and the outer one goes on with TB. An inner dialog without a close word
    // takes all the rest and then gets OK.
    while (!words.isEmpty() && dialog.isVisible()) {
        // The word leaves the list before it is carried out, or a nested dialog would see it
        // again.
        const QString word = words.takeFirst(), name = word.section('=', 0, 0), value = word.section('=', 1);
        if (name == "close")
            Close(dialog, value == "ok");
        else if (name == "answer")
            dialog.findChild<QLineEdit*>("Edit1")->setText(value);
        else if (QWidget* const control = dialog.findChild<QWidget*>(name))
            Set(*control, value);
        else
            ADD_FAILURE() << "no control " << name.toStdString();
        QCoreApplication::processEvents();
    }
}

void FilterTest::Set(QWidget& control, const QString& value)
{
    // A user could not reach a disabled or hidden control, so using one fails the test.
    EXPECT_TRUE(control.isEnabled() && control.isVisible()) << control.objectName().toStdString();
    // "30,4" is taken as it stands; "30" alone means x = 30 at half the control's height.
    const auto point = [&](const QString& text) {
        return QPoint(text.section(',', 0, 0).toInt(),
                      text.contains(',') ? text.section(',', 1).toInt() : control.height() / 2);
    };
    if (auto* slider = qobject_cast<QAbstractSlider*>(&control)) {
        slider->setValue(value.toInt());
    } else if (qobject_cast<QAbstractSpinBox*>(&control) || qobject_cast<QLineEdit*>(&control)) {
        control.setFocus();
        // A spin box is typed into through the line edit inside it; a plain line edit has no such
        // child and is used itself. An empty value, as in "SpinEdit2=", leaves the field empty.
        auto* const edit = control.findChild<QLineEdit*>() ?: static_cast<QLineEdit*>(&control);
        edit->selectAll();
        edit->insert(value);
    } else if (auto* list = qobject_cast<QComboBox*>(&control)) {
        // A number is an index and anything else is looked up as text, so an entry that reads as a
        // number can be chosen by index only.
        bool number = false;
        const int index = value.toInt(&number);
        list->setCurrentIndex(number ? index : list->findText(value));
        emit list->activated(list->currentIndex());
    } else if (auto* button = qobject_cast<QAbstractButton*>(&control)) {
        // "click" presses in any case, while true and false press only if the state differs:
        // Rb2=true on a checked button does nothing.
        if (value == "click" || button->isChecked() != (value == "true"))
            button->click();
    } else if (value.startsWith('#')) {
        // Set before the click, which does not return until the colour dialog is closed. The cast
        // to a reference throws if some other dialog opens.
        Answer([&](QDialog& colors) {
            dynamic_cast<QColorDialog&>(colors).setCurrentColor(QColor(value));
            return true;
        });
        QTest::mouseClick(&control, Qt::LeftButton);
    } else if (value == "click") {
        QTest::mouseClick(&control, Qt::LeftButton);
    } else if (value == "Delete") {
        QTest::keyClick(&control, Qt::Key_Delete);
    } else {
        // Without '>' both sections are the whole text, so press and release fall on one point and
        // make a click. "3,4>9,8" sends a move in between.
        const QPoint from = point(value.section('>', 0, 0)), to = point(value.section('>', -1));
        // QTest takes (0, 0) for the middle of the control.
        const auto send = [&](QEvent::Type type, QPoint at, Qt::MouseButton button, Qt::MouseButtons held) {
            QMouseEvent event(type, at, control.mapToGlobal(at), button, held, {});
            QCoreApplication::sendEvent(&control, &event);
        };
        send(QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton);
        if (value.contains('>'))
            send(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton);
        send(QEvent::MouseButtonRelease, to, Qt::LeftButton, {});
    }
}

// ---- The table

static QString StopsText(const TGradient& gradient)
{
    QStringList stops;
    // Lengths become whole numbers for the comparison: 0.2 reads 2000.
    for (const TColorListRcd& stop : gradient)
        stops << QString("#%1:%2").arg(WebColor(stop.Color)).arg(Round(stop.Length * 10000));
    return stops.join(';');
}

static QString FileText(const QString& path)
{
    QFile file(path);
    // A file that can't be opened counts as empty, so it shows up as size 0 in the comparison.
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    return QString("%1:%2").arg(bytes.size()).arg(CrcText(bytes.data(), bytes.size()));
}

// A row runs as soon as its handler exists.
TEST_F(FilterTest, CommandsGiveTheKnownResults)
{
    const auto exists = [](const QString& handler) {
        return FindCommand(handler) || handler == "OpnCB5Click";
    };
    for (const TTableRow& row : ClaimRows("commands.tsv", exists)) {
        SCOPED_TRACE(row.Case.toStdString());
        Load(row.Input);
        const TFacts before = FactsOf(*img);
        Run(row.Operation, row.Arguments);

        // Serves to phrase the result in the terms of the table: the current layer goes in as
        // layer 0, and the selection joins it if there is one.
        TScene found({}, "new", {});
        found.img.Layers[0] = Layer();
        if (img->SelRgn.nSeled) // a dropped selection keeps its mask
            found.img.SelRgn = img->SelRgn;
        // The expected words are separated by spaces, so a space inside a step name has to be
        // written as %20.
        found.Answer("step", Steps().isEmpty() ? "none" : Steps().join(',').replace(' ', "%20"));
        QString written;
        for (const QString& expected : row.Expect.split(' ')) {
            const QString key = expected.section('=', 0, 0), value = expected.section('=', 1);
            // "path" is not compared itself. It supplies the answer for "file", so it has to stand
            // before that word in the row.
            if (key == "path") {
                written = UserDataPath() + value;
                found.Answer("file", FileText(written));
                continue;
            }
            if (key == "stops") {
                written = UserDataPath() + "Colors.ini";
                found.Answer(key, UserGradients().empty() ? "none" : StopsText(UserGradients().back()));
            }
            EXPECT_EQ(found.Value(key).toStdString(), value.toStdString()) << key.toStdString();
        }
        // The next row must not find the file or gradient that this one wrote.
        if (!written.isEmpty())
            QFile::remove(written);
        EXPECT_FALSE(messages.contains("处理图像失败！"));
        EXPECT_EQ(document->docchanged, !Steps().isEmpty());

        if (document->History().CanUnDo()) {
            document->UnDoHistory();
            // The two sides have different defaults, so a key missing from both fails instead of
            // passing as equal.
            for (const QString key : {"L0.data", "L0.alpha", "L0.pos"})
                EXPECT_EQ(FactsOf(*img).value(key), before.value(key, "missing")) << key.toStdString();
        }
    }
}
