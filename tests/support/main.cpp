#include <gmock/gmock.h>

#include <QStandardPaths>
#include <QTemporaryDir>
#ifdef WITH_WIDGETS
#include "platform/files.h"
#include "platform/settings.h"
#include "support/answers.h"

#include <QApplication>
using TTestApplication = QApplication;
#else
#include <QGuiApplication>
using TTestApplication = QGuiApplication;
#endif

int main(int argc, char** argv)
{
    // Settings and temporary files of a test run stay its own.
    const QTemporaryDir home;
    for (const char* name :
         {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR", "TMPDIR"})
        qputenv(name, home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    testing::InitGoogleMock(&argc, argv);
    const TTestApplication application(argc, argv);
#ifdef WITH_WIDGETS
    testing::UnitTest::GetInstance()->listeners().Append(new TAnswers);
    // The user of the tests has seen the help tips.
    for (const QString& tip : TIni(ContentRootPath() + "Help.ini").Sections())
        IniWriteInt(tip, "已显示次数", 1, UserDataPath() + "Help.ini");
#endif
    return RUN_ALL_TESTS();
}
