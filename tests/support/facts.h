#pragma once
// All that a document holds, as texts that a test can compare and print.

#include "model/document.h"

#include <QMap>

using TFacts = QMap<QString, QString>;

// Keys as in the table of expected results: "canvas", "L0.name", ... `first`: the layer that counts as L0.
TFacts FactsOf(const TqzImageVcl& img, int first = 0);

// The lines that differ.
std::string Difference(const TFacts& expected, const TFacts& found);

// A document that uses everything: kinds of layers, masks, styles, texts, guides and a selection.
std::unique_ptr<TqzImageVcl> FullDocument();

// Makes a mask the selection that is a full square.
void SelectSquare(TqzImageVcl& img, int left, int top, int side);
