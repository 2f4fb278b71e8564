#pragma once
// Free distortion: a picture stretched over one Bézier surface, which is drawn as a mesh of triangles.

#include "model/document.h"

#include <QPointF>

struct TBezierPatch
{
    int Count = 0;                 // of control points, across and down
    std::vector<QPointF> Pts = {}; // column by column; the picture reaches from (0, 0) to (1, 1)
    int JDV = 1, JDH = 1;          // cells of the mesh across and down

    void ReSetPts(int segments); // an even grid, which leaves the picture as it is
};

// The corners of the cells in a picture of this size: JDH + 1 rows of JDV + 1.
using TMesh = std::vector<std::vector<QPointF>>;
TMesh MeshOf(const TBezierPatch& patch, TSize size, int threads);

// Stretches a 32-bit picture over the mesh. Bytes beside the mesh are 0. Later cells cover earlier ones.
TBitmap Distorted(const TBitmap& picture, const TMesh& mesh, int threads);

// The layer keeps its size and place.
bool DistortLayer(TqzImageVcl& img, int index, const TBezierPatch& patch);
