/*
 * Reads the screen, the pointer and the keyboard of an X11 session, using Qt for the pictures and
 * xcb for the rest. CaptureScreen joins the parts of an area that lie on different screens into
 * one bitmap, and DrawMouseCursor can then paint the pointer into it, given the area's top left
 * corner. The xcb functions wait for each reply and treat a missing one as an empty or negative
 * answer.
 */
#include "ui/screen_capture.h"

#include "platform/canvas.h"
#include "ui/message.h"
#include "ui/window_manager.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>

#include <xcb/xcb.h>
#include <xcb/xfixes.h>

namespace
{
// xcb allocates replies with malloc and leaves them to the caller, so they must be released with
// free and not with delete.
template <class T> auto Owned(T* reply)
{
    return std::unique_ptr<T, void (*)(void*)>(reply, std::free);
}

// Qt scales the size of a screen, but not its origin.
TRect RectOf(const QScreen& screen)
{
    // A screen of 1280 by 720 at ratio 1.5 with its origin at (1920, 0) becomes 1920 by 1080 at
    // that same origin.
    const QSize size = screen.size() * screen.devicePixelRatio();
    return TRect{0, 0, size.width(), size.height()}.Moved(screen.geometry().x(), screen.geometry().y());
}

// The part is counted from the screen's corner. A scaled screen can only be cut exactly after the grab.
QImage Grab(QScreen& screen, const QRect& part)
{
    if (screen.devicePixelRatio() == 1)
        return screen.grabWindow(0, part.x(), part.y(), part.width(), part.height()).toImage();
    return screen.grabWindow(0).toImage().copy(part);
}
}

bool CanCaptureScreen()
{
    // Under Wayland an X connection may still exist through Xwayland, but it does not show the
    // whole desktop, so the variable is checked as well.
    return Connection() && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}

bool MayCaptureScreen(QWidget* parent)
{
    if (CanCaptureScreen())
        return true;
    ShowError(parent, "捕获屏幕需要 X11 会话，请在登录时选择 Xorg。");
    return false;
}

TRect PrimaryScreenRect()
{
    return RectOf(*QGuiApplication::primaryScreen());
}

TRect WindowUnderPointer()
{
    xcb_connection_t* const x = Connection();
    if (!x)
        return {};
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
    // `child` is the direct child of the root under the pointer, which with a window manager is
    // usually the frame around the program's window.
    const auto pointer = Owned(xcb_query_pointer_reply(x, xcb_query_pointer(x, root), nullptr));
    if (!pointer || pointer->child == XCB_NONE)
        return PrimaryScreenRect();
    const auto window = Owned(xcb_get_geometry_reply(x, xcb_get_geometry(x, pointer->child), nullptr));
    if (!window)
        return {};
    // X gives the position of the border's outer corner but the size without the border: a width
    // of 800 with a border of 2 takes up 804 pixels.
    const int border = 2 * window->border_width;
    return TRect{0, 0, window->width + border, window->height + border}.Moved(window->x, window->y);
}

TBitmap CaptureScreen(const TRect& area)
{
    if (!CanCaptureScreen() || area.Empty())
        return {};
    TBitmap picture = TBitmap::Raw(area.Width(), area.Height());
    picture.Fill(0);
    for (QScreen* screen : QGuiApplication::screens()) {
        const TRect whole = RectOf(*screen), part = Intersection(whole, area);
        if (part.Empty())
            continue;
        const QImage grabbed =
            Grab(*screen, {part.left - whole.left, part.top - whole.top, part.Width(), part.Height()});
        // One screen that fails gives up the whole capture, so a black area always means that no
        // screen is there.
        if (grabbed.isNull())
            return {};
        TCanvas(picture).Draw(part.left - area.left, part.top - area.top, TBitmap::FromImage(grabbed));
    }
    return picture;
}

void DrawMouseCursor(TBitmap& picture, int x0, int y0)
{
    xcb_connection_t* const x = Connection();
    if (!x || picture.Empty() || !xcb_get_extension_data(x, &xcb_xfixes_id)->present)
        return;
    // The extension answers nothing before its version is agreed on.
    Owned(xcb_xfixes_query_version_reply(
        x, xcb_xfixes_query_version(x, XCB_XFIXES_MAJOR_VERSION, XCB_XFIXES_MINOR_VERSION), nullptr));
    const auto cursor = Owned(xcb_xfixes_get_cursor_image_reply(x, xcb_xfixes_get_cursor_image(x), nullptr));
    if (!cursor)
        return;
    // The image uses the reply's memory without copying it, so `cursor` must outlive the drawing
    // below.
    const QImage shape(reinterpret_cast<uchar*>(xcb_xfixes_get_cursor_image_cursor_image(cursor.get())),
                       cursor->width, cursor->height, QImage::Format_ARGB32_Premultiplied);
    // This wraps the bitmap's own rows, so painting on it changes `picture` directly.
    QImage target(picture.Row(0), picture.Width(), picture.Height(), qsizetype(picture.Stride()),
                  QImage::Format_BGR888);
    // The reply gives the place of the hot spot. With the pointer at 500, a hot spot of 4 and a
    // capture starting at 100, the shape begins at 396.
    QPainter(&target).drawImage(cursor->x - cursor->xhot - x0, cursor->y - cursor->yhot - y0, shape);
}

bool IsKeyDown(Qt::Key key)
{
    constexpr xcb_keysym_t F1 = 0xFFBE, LeftControl = 0xFFE3, RightControl = 0xFFE4;
    xcb_connection_t* const x = Connection();
    if (!x)
        return false;
    const auto down = Owned(xcb_query_keymap_reply(x, xcb_query_keymap(x), nullptr));
    for (int code = 0; down && code < 256; ++code) {
        // The keymap has one bit per key code, lowest bit first: code 67 is bit 3 of byte 8.
        if (!(down->keys[code / 8] >> code % 8 & 1))
            continue;
        const auto symbols =
            Owned(xcb_get_keyboard_mapping_reply(x, xcb_get_keyboard_mapping(x, uint8_t(code), 1), nullptr));
        const xcb_keysym_t symbol = symbols ? *xcb_get_keyboard_mapping_keysyms(symbols.get()) : 0;
        // Function keys are numbered in sequence both in Qt and in X, so F5 is 0xFFBE + 4. Other
        // keys would give a meaningless symbol here.
        if (key == Qt::Key_Control ? symbol == LeftControl || symbol == RightControl
                                   : symbol == F1 + (key - Qt::Key_F1))
            return true;
    }
    return false;
}
