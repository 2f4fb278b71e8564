#include "docwindow/document_window.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "ui/message.h"

namespace kvimage
{
bool TForm1::InsertLayerFromBitmap(int, const TBitmap&, const QString&, bool)
{
    return {};
}
bool TForm1::AddFileLayer(const QString&)
{
    return {};
}
void TForm1::RemoveLayerAL(int) {}
bool TForm1::OpenFile(const QString& path)
{
    const TWorking working(*this, "正在载入图像...");
    TForm2* const document = NewDocument();
    if (!document->qzImg->LoadPicture(path)) {
        delete document;
        ShowMessage(this, "无法打开图像文件 " + path, QMessageBox::Warning);
        return false;
    }
    document->setWindowTitle(path);
    document->showMaximized();
    RunItem("N352");
    return true;
}
TForm1::TSaved TForm1::SaveDocument(TForm2&)
{
    return Failed;
}
}
