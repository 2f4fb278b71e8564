#pragma once
// Runs a table of operations with known results (tests/data/*.tsv). A row names an operation, its arguments,
// what the document holds before it and what must hold afterwards.

#include "model/document.h"

#include <QHash>
#include <QStringList>

#include <map>
#include <memory>
#include <type_traits>

// One row at work. Arguments are read by their place, in the operation's own order.
class TScene
{
public:
    // input: the fourth column. set=Operation(...) calls look their operation up in `operations`.
    TScene(const QString& arguments, const QString& input,
           const std::map<QString, class TOperation>& operations);

    std::unique_ptr<TqzImageVcl> owner;
    TqzImageVcl& img;
    int index = 0; // the layer the operation works on

    // The source: src=, src24= or src32=, else a copy of the layer's pixels; src8=, else a copy of its alpha
    // or, without a layer, the alpha of src= itself.
    TBitmap src, src8;
    // What the target holds before: dst=, dst24=, dst8= or dst32=. Also the result that dst= and dst32=
    // check.
    TBitmap dst;
    TBitmap msk;
    QHash<QString, QString> options; // input words that are no field of the document, such as phase=

    QString Text(int place) const { return arguments.value(place); }
    int Int(int place) const { return Text(place).toInt(); }
    double Real(int place) const { return Text(place).toDouble(); }
    bool Bool(int place) const { return Text(place) == "true"; }
    TColor Color(int place) const { return ColorFrom(Text(place)); }
    TRect Rect(int place) const;
    std::vector<TPoint> Points(int place) const;       // "x,y;x,y"
    std::vector<TColorListRcd> Stops(int place) const; // "#RRGGBB:length;..."

    // An answer of the operation that the document does not show, such as size= or hist=.
    void Answer(const QString& key, const QString& value) { answers[key] = value; }
    void Answer(const QString& key, bool value) { Answer(key, QString(value ? "true" : "false")); }
    void Answer(const QString& key, int value) { Answer(key, QString::number(value)); }

    // What holds now under a key of the last column; null when the key is unknown.
    QString Value(const QString& key) const;

    static TColor ColorFrom(const QString& text);

private:
    friend class TOperation;
    QStringList arguments;
    QHash<QString, QString> answers;
    QString LayerValue(int layer, const QString& key) const;
};

// An operation of a table; a bool it returns is checked as result=.
class TOperation
{
public:
    template <class F>
    TOperation(F call)
        : run([call](TScene& scene) {
              if constexpr (std::is_same_v<std::invoke_result_t<F, TScene&>, bool>)
                  scene.Answer("result", call(scene));
              else
                  call(scene);
          })
    {
    }
    std::function<void(TScene&)> run;
};
using TOperations = std::map<QString, TOperation>;

struct TTableRow
{
    QString Case, Operation, Arguments, Input, Expect;
};
// The rows of tests/data/<table>; none when it has other columns than these.
std::vector<TTableRow> RowsOf(const QString& table);

// The rows of the operations that the calling test runs. The test "tables" fails on a row that no test has
// claimed.
std::vector<TTableRow> ClaimRows(const QString& table,
                                 const std::function<bool(const QString& operation)>& runs);

// Claims and checks every row whose operation is in the map; names the rows that fail.
void CheckTable(const QString& table, const TOperations& operations);

// A picture by its description, such as "P(13,9)": colours in 24 bits, alpha in 8.
struct TPlanes
{
    TBitmap colors, alpha;
};
TPlanes PictureOf(const QString& description);

// A value table by its description "lin(a,b)".
std::array<uint8_t, 256> TableOf(const QString& description);

// "WxH:CRC", the CRC-32 over the rows without padding.
QString Fingerprint(const TBitmap& bitmap);
QString CrcText(const void* bytes, std::size_t size);

// A text as the tables write it: "%", blank and "|" as %25, %20 and %7C.
QString Escaped(QString text);
