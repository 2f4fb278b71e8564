#pragma once
// The shipped content. Each function fills one folder beside the program; `folder` ends with "/".

#include <QString>

void MakeLayerStyles(const QString& folder);
// The style that clears all effects of a layer.
void MakeNullStyle(const QString& program);
// Further file types, and sizes of new images.
void MakeFileTypes(const QString& program);
void MakeImagePresets(const QString& program);
// The start values of the colour table.
void MakeCustomColors(const QString& program);
// Help.ini and the pictures that it lists.
void MakeHelpTips(const QString& program);
// tips.dat, the list of the tutorials.
void MakeTutorials(const QString& program);
// NLDate.dat, and the templates, whose previews need it.
void MakeLunarTable(const QString& program);
void MakeTemplets(const QString& folder);
// Seamless tiles to fill with.
void MakePatterns(const QString& folder);
void MakeCurves(const QString& folder);
void MakePalettes(const QString& folder);
void MakeReliefs(const QString& folder);
void MakeClouds(const QString& folder);
// Convolution filters for the Effects menu.
void MakeFilters(const QString& folder);
void MakeBrushes(const QString& folder);
void MakeShapes(const QString& folder);
void MakeMasks(const QString& folder);
void MakeFrames(const QString& folder);
void MakeSmallPictures(const QString& folder);
// Gradients to choose from.
void MakeGradients(const QString& program);
// Animations to lay over the frames of another.
void MakeOverlays(const QString& folder);
