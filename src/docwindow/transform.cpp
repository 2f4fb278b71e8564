#include "docwindow/document_window.h"

namespace kvimage
{
void TForm2::clearmvsh() {}
void TForm2::ReSetSelrgn() {}
void TForm2::ReSetLayerSizeV() {}
std::vector<int> TForm2::GetLayerIDS() const
{
    return {};
}
}
