#pragma once
// Letters with a thickness, turned in space.

#include "text3d/arrange.h"
#include "text3d/paper.h"

#include <QMatrix4x4>

class TSolid
{
public:
    TSolid(const TArranged& text, const Ttxt3DSet& set);

    QRectF Reach() const; // on the sheet of the text
    void Draw(TPaper& paper) const;

private:
    struct TLetterBody
    {
        TColor color;
        QList<QPolygonF> outlines; // around the text's middle
    };

    const Ttxt3DSet set;
    std::vector<TLetterBody> letters;
    QPointF middle;
    QRectF inked;                   // around the middle
    double width, height, distance; // distance: of the viewer
    float front, back;              // depths of the letters' faces
    QMatrix4x4 turn;

    QTransform Seen(float z) const;
    QVector3D ToViewer(const QVector3D& point) const;
    double Facing(const QVector3D& point, const QVector3D& normal) const;
    TPixel Lit(TColor own, const QVector3D& point, const QVector3D& normal) const;
};
