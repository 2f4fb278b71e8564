#pragma once
// One layered document: its layers with their planes, the selection, the composite that the view shows. Every
// operation leaves the document as it was when it answers false. None of them records undo, composes or
// paints: the caller does, with UpdateShowBmp, RefZoom and RefDraw.

#include "model/records.h"
#include "platform/bitmap.h"
#include "platform/view.h"
#include "raster/work.h"

#include <QString>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class TGIFImage;

enum TLayerKind : uint8_t
{
    lkRaster = 0,
    lkText = 1,
    lkLine = 2,
    lkRoundRect = 4,
    lkInvert = 101,
    lkGray,
    lkBrightContrast,
    lkSaturation,
    lkRGB,
    lkLevels,
    lkCurve,
    lkHSL,
    lkColorBalance,
    lkChannelMixer,
    lkLastAdjustment = 128
};

enum TLayerStatus : uint8_t
{
    lsNormal = 0,
    lsLocked = 1, // in its position
    lsPhotoFrame = 10,
    lsOutside = 99 // a crop left it no pixels
};

constexpr int BlendModeCount = 33;
constexpr int MaxLayers = 257;
constexpr int MaxGuides = 100;

// The effects of a layer. An effect bitmap exists exactly while its switch is on.
struct TLayerStyleSet
{
    bool nProjection = false, nInnerProjection = false, nOutLight = false, nInnerLight = false;
    bool nInnerBevel = false, nOutBevel = false, nBlare = false, nColorAdd = false, nShadeAdd = false;
    bool nDesignAdd = false, nDrawFrame = false, nShadeFrameAdd = false, nUseGuangZe = false;
    bool nNotStyleTm = false; // the effects keep their own opacities
    TProjectionRcdEx2 nProjectionset{}, nInnerProjectionSet{};
    TLightRcdEx2 nOutLightSet{}, nInnerLightSet{};
    TBevelAndEmbossRcdEx2 nInnerBevelSet{}; // nStyle 0 inner, 1 outer
    TBlareRcdEx nBlareSet{};
    TColorAddRcd nColorAddSet{};
    TShadeAddRcdEx1 nShadeAddSet{};
    TDesignRcd nDesignAddSet{};
    TDrawFrameRcdEx2 nDrawFrameSet{}; // nFillStyle 0 outside, 1 inside, 2 centre
    TShadeAddRcdEx1 nShadeFrameSet{};
    TGuangZeRcd nGuangZeSet{};
    TBitmap nProjectionBmp, nInnerProjectionBmp, nOutLightBmp, nInnerLightBmp, nInnerBevelBmp;
    TBitmap nDrawFrameBmp, nShadeAddBmp, nDesignBmp, nShadeFrameBmp, nGuangzeBmp;
};

struct TqzLayer : TLayerStyleSet
{
    QString nName;
    TkvBitmapEx Data;  // 24-bit pixels
    TkvBitmapEx mark8; // 8-bit alpha plane, as large as Data; 255 opaque
    TkvBitmapEx Mark;  // 24-bit layer mask while UseMark; a pixel outside its bitmap reads as white
    int lx = 0, ly = 0;
    double Transparency = 1;
    uint8_t AC = 0;     // blend mode
    uint8_t nType = 0;  // TLayerKind
    uint8_t nState = 0; // TLayerStatus
    bool UseMark = false, nShow = true;
    int nLayerGroup = 0; // layers with the same number above 0 move together

    TkvFont nFont{};
    TqzFont nFontOld{};
    TqzGraphic nGraphic{};
    TRiLiRcd nRiLiInfo{};

    // Carried with the layer, read by nobody.
    bool nRed = false, nGreen = false, nBlue = false, nAlpha = false;
    uint32_t nOther = 0;

    // Changes what lies below and has no pixels of its own; its frame is the canvas.
    bool IsAdjustment() const { return nType >= lkInvert && nType <= lkLastAdjustment; }
    int Width() const { return Data.Width(); }
    int Height() const { return Data.Height(); }
};

enum TSelKind : uint8_t
{
    skRect,
    skRoundRect,
    skEllipse,
    skPolygon,
    skMask,
    skCurve
};

struct TSelRgn
{
    int Lx = 0, Ly = 0;          // canvas position of the mask's pixel (0, 0)
    TkvBitmapEx nRgn;            // 8-bit mask, 255 fully selected
    bool nSeled = false;         // a selection exists
    uint8_t nType = skRect;      // TSelKind
    std::vector<TPoint> nRgnPts; // the points of the shape, as the tool left them
    int nX1 = 0, nY1 = 0;        // corner size of a rounded rectangle
    bool nOptimize = false;      // built anti-aliased
    // The outline for the marching ants: the whole one at a zoom of 1, else what the view shows of it.
    std::vector<TPoint> nPts;
    uint8_t nIID = 0; // their dash phase
};

struct TGuide
{
    int32_t Kind = 0; // 0 horizontal, 1 vertical
    int32_t Pos = 0;  // the picture's y or x
    friend bool operator==(const TGuide&, const TGuide&) = default;
};

class TqzImageVcl
{
public:
    TqzImageVcl() = default;
    TqzImageVcl(const TqzImageVcl&) = delete;
    TqzImageVcl& operator=(const TqzImageVcl&) = delete;

    // The layers. Slot 0 is the bottom; slots from LayerCount on hold default records.
    int LayerCount = 0;
    int CurrID = 0;
    TqzLayer Layers[MaxLayers];
    TqzLayer& CurrentLayer() { return Layers[CurrID]; }
    const TqzLayer& CurrentLayer() const { return Layers[CurrID]; }

    // The canvas.
    int PicWidth = 0, PicHeight = 0;
    int PicDPI = 96;
    uint8_t BackType = 0; // 0 transparent, else backColor
    TColor backColor = clWhite;
    uint8_t BitCount = 0;
    TBitmap ShowBmp; // 24-bit, the composite
    TBitmap BackBmp; // 8-bit, the checkerboard
    bool CanDraw = false;

    TSelRgn SelRgn;
    std::vector<TGuide> CKLines;
    bool HideCKLines = false, LockCKLines = true;

    // Kept from the file that was opened, for saving it again.
    int BmpPixelF = 24;                      // bits of a BMP file
    bool bmphd8bit = false;                  // it had a grey palette
    std::optional<TPalette> bmppal;          // its palette, until another depth is chosen
    std::shared_ptr<const TGIFImage> gifPal; // the GIF picture
    bool gifTM = false;                      // it is transparent
    TColor gifbkcor = clWhite;               // its background colour
    uint8_t jpgjl = 90;                      // quality of a JPEG file
    QString nfiletitle, nfilewriter, nfileCompany, nfilememo;

    // The view.
    double ZoomValue = 1;
    bool AutoSize = true;
    bool HighZoom = false; // a filtered view instead of dropped pixels
    TView View;

    // Threads for compositing and resampling.
    bool CanUseThread = false;
    int ThreadCount = 1;
    void UseMachineThreads(); // as many as MachineThreads() tells
    int Threads() const { return CanUseThread ? std::clamp(ThreadCount, 1, 16) : 1; }

    std::function<void(const QString& text, int boxtype)> OnCallMessageBox;
    std::function<void(const QString& text)> OnShowMessage;
    std::function<void(int max, int value)> OnProgress, OnShowProgressBox;
    TWork Work() const { return {Threads(), OnShowProgressBox, OnProgress}; }

    // The last numbers used in names by GetNextLayerName and, for each layer kind, GetNextLayerNameEx.
    int TheLastLayerID = 0;
    int TheLastLayerExID[MaxLayers] = {};

    // life.cpp: a document from nothing to its first layer and back
    bool CreatePicLayers(bool UseBkCor, TColor BkCor, uint8_t Bits, int Widthx, int Heightx);
    void FreePicLayers();
    bool RedrawBackBmp();
    QString GetNextLayerName();
    QString GetNextLayerNameEx(int nType);

    // compose.cpp: all layers into one picture
    bool UpdateShowBmp();
    bool UpdateShowBmpRect(TRect Rct);
    bool DrawImageToBitmap(TBitmap& bmp);
    bool DrawImageToBitmapRect(TBitmap& bmp, TRect Rct);
    bool DrawImageToBitmapThread(TBitmap& bmp);

    // adjustment_layers.cpp: what an adjustment layer does to the picture below it
    bool DoSetLayerToBmp(int LayerID, int nSetType, double nTM, TBitmap& dstbmp);
    bool DoSetLayerToBmpWithMask(int LayerID, int nSetType, double nTM, TBitmap& dstbmp,
                                 const TBitmap& Maskbmp, int nlx, int nly);

    // view.cpp: the composite on the view, and coordinates between the two
    void RefDraw();
    bool RefZoom();
    TRect GetRefRect() const;
    int GetRealX(int Value) const;
    int GetRealY(int Value) const;
    int GetZoomX(int Value) const;
    int GetZoomY(int Value) const;

    // flatten.cpp: merged and exported pictures
    bool OutBitmap(TBitmap& Bmp, bool to24bit);
    bool OutLayerBitmapWithMask(int index, TColor bkcor, TBitmap& bmp);
    bool ACLayers(int index1, int index2);
    bool FillLayerWithBitmap(int index, const TBitmap& srcbmp);

    // add_layer.cpp: pictures become layers
    bool AddLayerFromBitmap(const TBitmap& bmp);
    bool AddLayerFromPicture(const TBitmap& Pic); // opaque, as it looks on white
    bool AddLayerFromFile(const QString& Filename);
    bool AddLayerFromGIF(const TGIFImage& gif);
    bool SetLayerImage(int index, const TBitmap& bmp);
    bool DrawBitmapToLayer(int index, const TBitmap& srcbmp, int Vx, int Vy);
    // A picture file takes the place of a layer's pixels.
    bool LayerAssignFile(int index, const QString& filename);
    bool LayerAssignGif(int index, const TGIFImage& SrcGif);
    // Just above a layer; -1 puts it at the bottom.
    bool InsertLayer1(int Index, const TBitmap& Srcbmp);
    bool InsertLayerFromfile(int index, const QString& filename);
    // open_picture.cpp: a flat picture becomes the document. Lack of memory throws std::bad_alloc.
    bool LoadPicture(const QString& filename);
    bool AssignBitmap(const TBitmap& bmp);

    // layer_properties.cpp
    void MoveLayer(int index, int MoveToX, int MoveToY, bool UseLink);
    void SetLayerLeft(int index, int Value, bool MoveOther);
    void SetLayerTop(int index, int Value, bool MoveOther);
    void SetLayerTransparency(int index, double Value);
    void SetLayerAc(int index, uint8_t Value);
    bool SetMarkBmp(int index, const TBitmap& bmp);
    bool SetMarkPic(int index, const TBitmap& pic); // as it looks on white
    bool SetMarkFile(int index, const QString& filename);

    // layer_order.cpp
    bool ReSetIndex(int index1, int index2);
    bool RemoveLayer(int index);
    bool CreateLayerCopyed(int index);
    void CutLayer(int LayerID);

    // selection_build.cpp: shapes and the magic wand become a mask. The wand, for the kind skMask, starts at
    // (x, y) of the layer with the tolerance RC. clsst makes the edges smooth.
    bool CreateRgnBmp(int index, int x, int y, uint8_t RC, bool clsst);
    bool CreateRgnBmpbyMark(int index, int X, int Y, uint8_t RC);
    bool SelAll(int index);
    bool RefselRgn(int index);
    bool ClearSelectRgn(int index, TColor BkCor);

    // selection_outline.cpp: the marching ants
    bool RefRgnPts();
    bool ReDrawSelRgn();
    bool ReArraySelPts();
    bool OptimizeSelBorder();

    // selection_combine.cpp: the selection and a new shape. Add joins them, Del takes the new from the
    // old, OverLop keeps what both share, and DelOverLop and DelOld take the old from the new.
    bool AddRgnBmp(int index, int x, int y, uint8_t RC, bool clsst);
    bool DelRgnBmp(int index, int x, int y, uint8_t RC, bool clsst);
    bool OverLopRgnBmp(int index, int x, int y, uint8_t RC, bool clsst);
    bool DelOverLopRgnBmp(int index, int x, int y, uint8_t RC, bool clsst);
    bool AddBitmapToSel(const TBitmap& srcbmp);
    bool DelBitmapToSel(const TBitmap& Srcbmp);
    bool OverLopToSel(const TBitmap& Srcbmp);
    bool DelOldBitmapToSel(const TBitmap& Srcbmp);
    bool NotSelRgnBmp(int index);
    bool SaveSelBitmapToFile(const QString& filename);

    // selection_transform.cpp: grows, shrinks, rotates, scales and shears the selection
    bool KuozhanSelrgn(int value);
    bool ShouSuoSelRgn(int value);
    bool RevolveSelrgn(int value);
    bool ZoomSelRgn(float value);
    // The inclusive box of all mask values other than 0; an empty mask gives MinV beyond MaxV.
    void FindSelrgnMaxandMinPoint(TPoint& MaxV, TPoint& MinV) const;
    bool SelRgnToPingXingSiBianXingEx(const TBitmap& SrcBmp, TColor bkCor, int HValue, int VValue);

    // alpha.cpp: alpha planes and layer masks
    bool ClearSelrgnInMask(int index);
    bool SelAllShowPixel(int index);
    bool SetAlphaValue(int Index, int value);
    bool SetAlphaValueWithSelrgn(int Index, int value);
    bool SetAlphaReal(int index, double value);
    bool SetAlphaRealWithSelrgn(int index, double value);
    bool ReplaceLayerMasktoMask8(int index);
    bool ApplyMaskToMask8(int index);
    bool ApplyMask8ToMask(int index);

    // selection_fill.cpp: fills through the selection, selection by colour
    bool Fillselrgn(int index, TColor Cor, double bl);
    bool FillselrgnToMask(int index, TColor Cor, double bl);
    bool FillSelRgnWithBitmap(int index, const TBitmap& SrcBmp, double nTm);
    bool FillSelRgnWithBitmapToMask(int index, const TBitmap& SrcBmp, double nTm);
    bool FindLayerColorEx(int index, TColor Cor, uint8_t RValue, uint8_t GValue, uint8_t BValue);

    // size.cpp: layer, picture and canvas sizes, cropping
    bool ZoomLayer(int index, int NewWidth, int NewHeight, uint8_t id);
    bool ZoomImage(int NewWidth, int NewHeight, uint8_t id);
    bool SetLayerCanvas(int index, int NewWidth, int NewHeight, int Alv, bool bkTM);
    bool CutoutImage();
    bool LayerCut(int index, int l, int t, int R, int B);
};

// flatten.cpp: lays a picture with alpha over a colour; false when it has 24 bits already.
bool BmpTo24bitEx(TBitmap& src, TColor bkcor);

// Runs an operation that may run out of memory; false then.
template <class F> bool Attempt(F&& operation)
{
    try {
        return operation();
    } catch (const std::bad_alloc&) {
        return false;
    }
}
