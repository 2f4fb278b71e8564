#pragma once
// Corrects what Qt's reader makes of TIFF files.

#include <QImage>

// Gives a grey picture its alpha, which the reader ignores. False when the reader has mixed up the pixels of
// the page or has lost their alpha.
bool CorrectTiff(QByteArrayView file, int page, QImage& image);
