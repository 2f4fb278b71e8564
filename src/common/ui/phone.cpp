/*
 * Passes a file's path to the phone transfer program, as an argument when starting it, or through
 * the mailbox of its window when it runs.
 */
#include "ui/phone.h"

#include "link/link.h"
#include "platform/files.h"
#include "ui/message.h"
#include "ui/web.h"

void SendToPhone(QWidget* parent, const std::function<QString()>& file)
{
    const auto window = FindLinkedWindow("TkvHttpSvrForm", {});
    const QString program = ProgramPath() + "kvsvr";
    if (!window && !QFileInfo(program).isFile()) {
        ShowError(parent, "未找到与手机通信所需的文件，请重新安装完整版的《Korvane图像处理系统》");
        return;
    }
    const QString path = file ? file() : QString();
    if (file && path.isEmpty())
        return;
    if (!window) {
        StartProgram(parent, program, file ? QStringList{path} : QStringList());
        return;
    }
    // The window must answer the first message with non-zero before the path is written; the
    // second message follows only then.
    if (file && (SendCustomMessage(*window, 101, 1) == 0 || !WriteMailbox(*window, path)))
        return;
    SendCustomMessage(*window, file ? 101 : 100, 2);
    ActivateWindow(*window);
}
