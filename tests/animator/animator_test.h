#pragma once
// The main window of the animation maker, with a user who answers its boxes and dialogs.

#include "animator/commands.h"
#include "support/looks.h"
#include "ui/controls.h"
#include "ui/message.h"

#include <QFileDialog>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

inline TBitmap Filled(int width, int height, TColor color)
{
    TBitmap bmp(width, height);
    bmp.FillColor(color);
    return bmp;
}

// Frame i has the one colour i + 1 and the delay 10 * (i + 1).
inline kvatmake::TAnimation Numbered(int frames, int selected = 0, TSize size = {40, 30})
{
    kvatmake::TAnimation amn{size.width, size.height};
    for (int i = 1; i <= frames; ++i)
        amn.AddBmp(Filled(size.width, size.height, i), 10 * i);
    amn.Selid = selected;
    return amn;
}

inline std::vector<int> DelaysOf(const kvatmake::TAnimation& amn)
{
    std::vector<int> delays;
    for (const kvatmake::TAmnrcd& frame : amn.Frames)
        delays.push_back(frame.nStop);
    return delays;
}

template <class T> T& Control(const QObject& parent, const QString& name)
{
    T* const control = parent.findChild<T*>(name);
    if (!control)
        throw std::runtime_error("no control " + name.toStdString());
    return *control;
}

class AnimatorTest : public testing::Test
{
protected:
    // Works the controls of a dialog and returns its result.
    using TUser = std::function<int(QDialog& dialog)>;

    AnimatorTest()
    {
        main.show();
        MessageAnswer = [this](const QString& text) {
            messages << text;
            return answer;
        };
        DialogAnswer = [this](QDialog& dialog) {
            ExpectCommonLook(dialog);
            if (!users.isEmpty())
                return users.takeFirst()(dialog);
            ADD_FAILURE() << "unexpected dialog " << dialog.windowTitle().toStdString();
            return int(QDialog::Rejected);
        };
    }
    ~AnimatorTest() override
    {
        MessageAnswer = nullptr;
        DialogAnswer = nullptr;
    }

    // As if it came from a file: unchanged.
    kvatmake::TForm2& Open(kvatmake::TAnimation amn)
    {
        return main.NewDocument(std::move(amn), Path("opened.gif"));
    }
    kvatmake::TAnimation& Amn() { return main.ActiveDocument()->Amn; }
    QString Path(const QString& name) const { return folder.filePath(name); }

    // Clicks the item with this handler. It must be enabled and show one dialog for each user.
    void Click(const QString& handler, const QList<TUser>& dialogs = {})
    {
        users = dialogs;
        main.UpdateMenus();
        const QList<QAction*> items = main.findChildren<QAction*>();
        const auto item =
            std::ranges::find_if(items, [&](QAction* a) { return TMenuTable::Handler(*a) == handler; });
        ASSERT_TRUE(item != items.end() && (*item)->isEnabled()) << handler.toStdString();
        (*item)->trigger();
        EXPECT_TRUE(users.isEmpty()) << "a dialog did not come";
    }

    // Sets the controls and presses OK; rejected when the dialog would stay.
    static TUser Ok(std::function<void(QDialog&)> set = [](QDialog&) {})
    {
        return [set](QDialog& dialog) {
            set(dialog);
            dialog.accept();
            return dialog.result();
        };
    }
    static int Cancel(QDialog&) { return QDialog::Rejected; }
    static TUser Choose(const QString& path)
    {
        return [path](QDialog& dialog) {
            Control<QLineEdit>(dialog, "fileNameEdit").setText(path);
            return QDialog::Accepted;
        };
    }

    QTemporaryDir folder;
    kvatmake::TForm1 main;
    QStringList messages; // all that were shown
    int answer = QMessageBox::Yes;

private:
    QList<TUser> users;
};
