#pragma once
// Letters with a thickness, turned in space.

#include "text3d/arrange.h"
#include "text3d/paper.h"
#include "text3d/text_layers.h"

class TSolid
{
public:
    TSolid(const TArranged& text, const Ttxt3DSet& set);

    QRectF Reach() const; // on the sheet of the text
    void Draw(TPaper& paper, const QTransform& view) const;

private:
    struct TVector
    {
        double x = 0, y = 0, z = 0;
    };
    struct TBody
    {
        TColor color;
        QList<QPolygonF> outlines;
    };

    const Ttxt3DSet set;
    std::vector<TBody> bodies;
    TVector axes[3]; // the turned x, y and z axis
    QPointF centre;
    double width, height, thickness, distance;

    static double Dot(const TVector& a, const TVector& b);
    static TVector Unit(const TVector& v);
    TVector Turned(double x, double y, double z) const;
    QTransform Plane(double z) const;
    bool Faces(double z, double side) const;
    TPixel Lit(TColor color, QPointF at, double z, const TVector& normal, bool wall) const;
};
