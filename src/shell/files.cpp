#include "docwindow/document_window.h"
#include "shell/main_window.h"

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
bool TForm1::OpenFile(const QString&)
{
    return {};
}
TForm1::TSaved TForm1::SaveDocument(TForm2&)
{
    return Failed;
}
}
