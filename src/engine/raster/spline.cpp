#include "raster/spline.h"

#include "platform/numbers.h"

#include <array>

// All fields have single precision, all calculations double precision.

namespace
{
// One span: from a start point over the chord A, with the tangent B at its start and C at its end.
struct TkvCurve
{
    float Ax, Ay, Bx, By, Cx, Cy;

    void GetCurve(float x, float y, std::vector<TPoint>& points, std::size_t limit) const
    {
        const int Ndiv = std::max(1, Round(std::max(std::abs(double(Ax)), std::abs(double(Ay))) / 4));
        points.push_back({Round(x), Round(y)});
        for (int i = 1; i <= Ndiv && points.size() < limit; ++i) {
            const float single = float(i * (1.0 / Ndiv));
            const double t = single;
            const float h1 = float(t * t * (3 - 2 * t)), h2 = float(t * (t - 1) * (t - 1)),
                        h3 = float(t * t * (t - 1));
            const auto at = [&](double start, double a, double b, double c) {
                return Round(start + a * h1 + b * h2 + c * h3);
            };
            points.push_back({at(x, Ax, Bx, Cx), at(y, Ay, By, Cy)});
        }
    }
};

// A natural cubic spline, each span over its own chord.
class TkvSpline
{
public:
    explicit TkvSpline(const std::vector<TPoint>& points) : NP(int(points.size()))
    {
        for (auto* values : {&Px, &Py, &Ax, &Ay, &Bx, &By, &Cx, &Cy, &k, &Mat[0], &Mat[1], &Mat[2]})
            values->resize(NP);
        for (int i = 0; i < NP; ++i) {
            Px[i] = float(points[i].x);
            Py[i] = float(points[i].y);
        }
        Generate();
    }

    void GetCurve(std::vector<TPoint>& points, std::size_t limit) const
    {
        for (int i = 0; i + 1 < NP && points.size() < limit; ++i)
            TkvCurve{Ax[i], Ay[i], Bx[i], By[i], Cx[i], Cy[i]}.GetCurve(Px[i], Py[i], points, limit);
    }

private:
    using TValues = std::vector<float>;
    int NP;
    TValues Px, Py, Ax, Ay, Bx, By, Cx, Cy;
    TValues k;                  // length of a chord divided by that of the next one
    std::array<TValues, 3> Mat; // below, on and above the diagonal

    void Generate()
    {
        const int n = NP;
        for (int i = 0; i + 1 < n; ++i) {
            Ax[i] = float(double(Px[i + 1]) - Px[i]);
            Ay[i] = float(double(Py[i + 1]) - Py[i]);
        }
        const auto length = [&](int i) {
            return float(std::sqrt(double(Ax[i]) * Ax[i] + double(Ay[i]) * Ay[i]));
        };
        for (int i = 0; i + 2 < n; ++i)
            k[i] = float(double(length(i)) / length(i + 1));
        k[n - 2] = 1;

        Mat[1][0] = 2;
        Mat[2][0] = k[0];
        Bx[0] = float(3.0 * Ax[0]);
        By[0] = float(3.0 * Ay[0]);
        for (int i = 1; i + 1 < n; ++i) {
            const double ratio = k[i - 1];
            Mat[0][i] = 1;
            Mat[1][i] = float(ratio * 2 * (ratio + 1));
            Mat[2][i] = float(ratio * ratio * k[i]);
            Bx[i] = float(3 * (Ax[i - 1] + ratio * ratio * Ax[i]));
            By[i] = float(3 * (Ay[i - 1] + ratio * ratio * Ay[i]));
        }
        Mat[0][n - 1] = 1;
        Mat[1][n - 1] = float(2.0 * k[n - 2]);
        Bx[n - 1] = float(3.0 * Ax[n - 2]);
        By[n - 1] = float(3.0 * Ay[n - 2]);

        MatrixSolve(Bx);
        MatrixSolve(By);
        for (int i = 0; i + 1 < n; ++i) {
            Cx[i] = float(double(k[i]) * Bx[i + 1]);
            Cy[i] = float(double(k[i]) * By[i + 1]);
        }
    }

    // Solves the equations approximately, in ten sweeps. The curves depend on the error that remains.
    void MatrixSolve(TValues& B) const
    {
        const int n = NP;
        TValues X(n), Y;
        for (int i = 0; i < n; ++i)
            X[i] = float(double(B[i]) / Mat[1][i]);
        for (int sweep = 0; sweep < 10; ++sweep) {
            Y = X;
            X[0] = float((B[0] - double(Mat[2][0]) * Y[1]) / Mat[1][0]);
            for (int i = 1; i + 1 < n; ++i)
                X[i] =
                    float((B[i] - double(Mat[0][i]) * Y[i - 1] - double(Mat[2][i]) * Y[i + 1]) / Mat[1][i]);
            X[n - 1] = float((B[n - 1] - double(Mat[0][n - 1]) * Y[n - 2]) / Mat[1][n - 1]);
        }
        B = std::move(X);
    }
};
}

std::vector<TPoint> SplineToPoints(std::span<const TPoint> Points, int MaxIndex)
{
    // A double click leaves two equal points: a chord without length has no direction.
    std::vector<TPoint> nodes(Points.begin(), Points.end());
    nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
    const std::size_t limit = std::max(MaxIndex + 1, 0);
    std::vector<TPoint> output;
    if (nodes.size() < 2)
        output = nodes;
    else
        TkvSpline(nodes).GetCurve(output, limit);
    output.resize(std::min(output.size(), limit));
    return output;
}
