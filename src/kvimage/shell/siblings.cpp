// Commands that open another program of the family, the manual or a page of the web site.

#include "link/exchange.h"
#include "link/link.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/message.h"
#include "ui/web.h"

namespace kvimage
{
// False when there is no such program.
static bool Start(TForm1& main, const QString& program, const QStringList& arguments = {})
{
    const QFileInfo file(program);
    if (file.isFile())
        StartProgram(&main, file.absoluteFilePath(), arguments);
    return file.isFile();
}

static void StartOrOffer(TForm1& main, const QString& program, const QString& page,
                         const QStringList& arguments = {})
{
    if (!Start(main, program, arguments))
        OpenWebPage(&main, page, "未找到该程序。");
}

// Tools > Animation maker
static void N247Click(TForm1& main)
{
    const auto window = FindLinkedWindow("TForm1", MakerCaptionPart);
    if (window && !IsResponding(*window))
        ShowError(&main, "《Korvane动画制作》没有响应。");
    else if (window)
        ActivateWindow(*window);
    else if (!Start(main, ProgramPath() + "kvatmake"))
        ShowError(&main, "未找到《Korvane动画制作》！");
}

// Tools > Photo album maker
static void N252Click(TForm1& main)
{
    StartOrOffer(main, ReadSetting(TRoot::User, "Software\\Korvane电子相册制作", "Path").value_or(""),
                 "/kvalbum/");
}

// Tools > Greeting-card maker
static void N124Click(TForm1& main)
{
    for (const QString& folder : GetFileList(GetProgramFilesDir() + "*.*", QDir::Dirs))
        if (Start(main, GetProgramFilesDir() + folder + "/qzcard"))
            return;
    OpenWebPage(&main, "/soft/qzcard/index.htm", "未找到该程序。");
}

// Tools > Screen saver
static void N125Click(TForm1& main)
{
    StartOrOffer(main, GetSystemDir() + "Talmery屏幕保护程序.scr", "/soft/qzscr/index.htm", {"/c"});
}

// Tools > Update online
static void ToolButton19Click(TForm1& main)
{
    StartOrOffer(main, ProgramPath() + "kvimageup", "/kvimage/download/index.html");
}

// Phone button > Send other files
static void O3Click(TForm1& main)
{
    const QString installed = ReadSetting(TRoot::User, "Software\\Korvane彩信发送器", "AppPath").value_or("");
    if (!Start(main, installed, {"/topmost"}) && !Start(main, ProgramPath() + "qzcx"))
        ShowError(&main, "未找到彩信发送程序！");
}

static const TCommands commands{
    {"N247Click", N247Click},
    {"N252Click", N252Click},
    {"N124Click", N124Click},
    {"N125Click", N125Click},
    {"ToolButton19Click", ToolButton19Click},
    {"O3Click", O3Click},
    // Help > Contents, Online help, Mail, Home page, Web site
    {"C5Click", [](TForm1& main) { OpenManual(&main); }},
    {"N39Click", [](TForm1& main) { OpenWebPage(&main, "/kvimage/help/index.html"); }},
    {"E2Click", [](TForm1& main) { OpenMail(&main); }},
    {"H3Click", [](TForm1& main) { OpenWebPage(&main, "/kvimage/index.html"); }},
    {"W2Click", [](TForm1& main) { OpenWebPage(&main, "/"); }},
};
}
