#pragma once
// Layered documents: .kvl, saved in its newest version and read in all, and the older .qzl. A failed save
// leaves the old file, a failed load the open document. Loading throws std::bad_alloc when memory runs out.

#include "model/document.h"

bool SaveTokvlFileWithZlib(const TqzImageVcl& img, const QString& filename, const QString& nnTitle = {},
                           const QString& nnWriter = {}, const QString& nnCompany = {},
                           const QString& nnMemo = {});
// Version 263: larger and saved faster.
bool SaveTokvlFile(const TqzImageVcl& img, const QString& filename, const QString& nnTitle = {},
                   const QString& nnWriter = {}, const QString& nnCompany = {}, const QString& nnMemo = {});
// Whether a .qzl file can hold the document's curves, effects and texts.
bool QzlHoldsAll(const TqzImageVcl& img);
bool SaveToqzlFile(const TqzImageVcl& img, const QString& filename, const QString& nnTitle = {},
                   const QString& nnWriter = {}, const QString& nnCompany = {}, const QString& nnMemo = {});
bool SaveToqzlFile2(const TqzImageVcl& img, const QString& filename, const QString& nnTitle = {},
                    const QString& nnWriter = {}, const QString& nnCompany = {}, const QString& nnMemo = {});

// Any version. A version that cannot be read is reported through OnCallMessageBox.
bool LoadkvlFile(TqzImageVcl& img, const QString& filename);
bool LoadkvlFileWithZlib(TqzImageVcl& img, const QString& filename);
// Versions up to 256, 257, 258, 259, 260 and 261.
bool LoadkvlFile1(TqzImageVcl& img, const QString& filename);
bool LoadkvlFile2(TqzImageVcl& img, const QString& filename);
bool LoadkvlFile3(TqzImageVcl& img, const QString& filename);
bool LoadkvlFile4(TqzImageVcl& img, const QString& filename);
bool LoadkvlFile5(TqzImageVcl& img, const QString& filename);
bool LoadkvlFile6(TqzImageVcl& img, const QString& filename);
bool LoadqzlFile(TqzImageVcl& img, const QString& filename);
bool LoadqzlFile1(TqzImageVcl& img, const QString& filename);

// Puts the layers of a .qzl file on top of the open document's; at most 255 in all.
bool AddLayerFromqzlFile(TqzImageVcl& img, const QString& filename);
