/*
 * Gives each tool pointer an id, counted from 1, and a function that turns it into a Qt cursor.
 */
#pragma once

#include <QCursor>

// The pointers of the tools.
enum TCursorId
{
    crSelAnd = 1,
    crSelDel,
    crSelAnd2,
    crSelDel2,
    crSel,
    crPencil,
    crEraser,
    crPoint,
    crFill,
    crDraw,
    crCopyPen,
    crLight,
    crGetColor,
    crZoom,
    crNothing,
    crPatch,
    crRotate,
    crGrab
};

QCursor NamedCursor(TCursorId id);
