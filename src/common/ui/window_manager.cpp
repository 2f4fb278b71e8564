/*
 * Speaks to the X11 window manager over Qt's own connection. The functions for windows test that
 * connection first, because Atom and Ask take it for granted. Focus and maximising are requests
 * sent to the root window, while the type of a dialog is a property written on the dialog itself.
 */
#include "ui/window_manager.h"

#include <QGuiApplication>
#include <QWidget>

#include <xcb/xcb.h>

#include <algorithm>
#include <memory>
#include <vector>

xcb_connection_t* Connection()
{
    const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

static xcb_atom_t Atom(xcb_connection_t* x, const QByteArray& name)
{
    // The reply comes from malloc and belongs to the caller, hence std::free. Waiting for it costs
    // a round trip to the server. A failed request gives XCB_ATOM_NONE.
    const std::unique_ptr<xcb_intern_atom_reply_t, void (*)(void*)> atom(
        xcb_intern_atom_reply(x, xcb_intern_atom(x, false, uint16_t(name.size()), name.data()), nullptr),
        std::free);
    return atom ? atom->atom : xcb_atom_t(XCB_ATOM_NONE);
}

// Sends the root window a request about this window, as task bars do.
static void Ask(const QWidget& window, const QByteArray& request, const std::vector<uint32_t>& values)
{
    xcb_connection_t* const x = Connection();
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = xcb_window_t(window.winId());
    event.type = Atom(x, request);
    // The message has room for five values, so the list must not be longer. Places it does not
    // fill stay 0 from the initialisation above.
    std::ranges::copy(values, event.data.data32);
    xcb_send_event(x, false, xcb_setup_roots_iterator(xcb_get_setup(x)).data->root,
                   XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&event));
    // xcb buffers its output, so without this the request could wait until something else is sent.
    xcb_flush(x);
}

constexpr uint32_t FromTaskBar = 2;

void AskForFocus(const QWidget& window)
{
    if (Connection())
        Ask(window, "_NET_ACTIVE_WINDOW", {FromTaskBar});
}

void ShowMaximized(QWidget& window)
{
    window.showMaximized();
    if (xcb_connection_t* const x = Connection()) {
        constexpr uint32_t Add = 1;
        // One message asks for both directions: the action, the two states, then the sender.
        Ask(window, "_NET_WM_STATE",
            {Add, Atom(x, "_NET_WM_STATE_MAXIMIZED_HORZ"), Atom(x, "_NET_WM_STATE_MAXIMIZED_VERT"),
             FromTaskBar});
    }
}

void DetachOnGnome(const QWidget& dialog)
{
    xcb_connection_t* const x = Connection();
    if (!x || !qgetenv("XDG_CURRENT_DESKTOP").contains("GNOME"))
        return;
    const xcb_atom_t normal = Atom(x, "_NET_WM_WINDOW_TYPE_NORMAL");
    // winId() creates the native window if there is none yet, so the property can be set before
    // the dialog is shown. It replaces the whole list of types with one atom.
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, xcb_window_t(dialog.winId()),
                        Atom(x, "_NET_WM_WINDOW_TYPE"), XCB_ATOM_ATOM, 32, 1, &normal);
}
