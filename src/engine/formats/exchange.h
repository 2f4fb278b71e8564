#pragma once
// Readers build a second document and swap it with the open one when it is complete.

#include "model/document.h"

#include <tuple>
#include <utility>

// A document's fields other than its layers.
template <class Document> auto DocumentFields(Document& img)
{
    return std::tie(img.CurrID, img.PicWidth, img.PicHeight, img.PicDPI, img.BackType, img.backColor,
                    img.BitCount, img.SelRgn, img.CKLines, img.HideCKLines, img.LockCKLines, img.BmpPixelF,
                    img.bmphd8bit, img.bmppal, img.gifPal, img.gifTM, img.gifbkcor, img.jpgjl, img.nfiletitle,
                    img.nfilewriter, img.nfileCompany, img.nfilememo);
}

template <class... T> std::tuple<T...> ValuesOf(const std::tuple<T&...>& fields)
{
    return fields;
}

// An empty document with the fields and the threads of the open one.
inline std::unique_ptr<TqzImageVcl> Beside(const TqzImageVcl& img)
{
    auto other = std::make_unique<TqzImageVcl>();
    DocumentFields(*other) = DocumentFields(img);
    other->CanUseThread = img.CanUseThread;
    other->ThreadCount = img.ThreadCount;
    return other;
}

// Composes the document that was built aside, then exchanges it with the open one and shows it. False, and
// nothing is exchanged, when there is no memory for the composite.
bool TakePlace(TqzImageVcl& img, TqzImageVcl& other);
