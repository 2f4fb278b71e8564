#pragma once
// A custom filter ".eff": 344 bytes with the matrix and the texts of its menu item, in code page 936.

#include "adjust/adjust.h"

#include <optional>

struct TCustomFilter
{
    TMatrixRcd Matrix = {};
    bool AsksOffset = false; // a dialog offers the offset before the filter runs
    // The file keeps 20 bytes of each, 60 of the hint.
    QString OffsetCaption = {}, Caption = {}, Hint = {}, Group = {};
};

// Nothing when the file is missing or too short. A divisor of 0 reads as 1.
std::optional<TCustomFilter> ReadFilterFile(const QString& path);
bool WriteFilterFile(const QString& path, const TCustomFilter& filter);

// Switches on the rows that have a weight.
void MarkUsedRows(TMatrixRcd& matrix);
