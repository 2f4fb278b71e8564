#pragma once
// Templates: a description (INI text, ".templet") with style files and pictures beside it. A document is
// built from one with the user's own pictures, and with its calendars and texts drawn anew.

#include "formats/calendar.h"

#include <array>

constexpr int TempletSlots = 3; // for the user's pictures
constexpr int TempletPreviewSide = 128;

// Which days a calendar shows, counted from the date that the user chooses: "当月", "前一星期", "当年第3月"
// ...
QStringList TempletDates();

struct TTempletCalendar
{
    int Layer;
    QString Date; // one of TempletDates()
    TRiLiRcd Settings;
};

struct TTempletSlot
{
    int Layer = -1; // -1: the slot is not used
    QString Caption = {};
    bool Cut = false;   // the picture covers its box instead of fitting into it
    bool Alpha = false; // it takes the shape of the layer
};

// The layers that the user fills; all others go into the template as they are.
struct TTempletRoles
{
    std::optional<bool> DateControl = {}; // whether the user may choose the date; none without calendars
    std::vector<TTempletCalendar> Calendars = {};
    std::array<TTempletSlot, TempletSlots> Slots = {};
};

// Writes a template, and makes its folder if there is none. The preview comes from ShowBmp. On failure an
// older template of this name stays whole.
bool WriteTemplet(const TqzImageVcl& img, const TTempletRoles& roles, const QString& folder,
                  const QString& name);

// What a template asks of the user.
struct TTempletHead
{
    struct TButton
    {
        QString Caption;
        bool Visible = false, Needed = false;
    };
    QString Preview; // a path; empty without one
    bool DateControl = false;
    std::array<TButton, TempletSlots> Buttons;
};
TTempletHead ReadTempletHead(const QString& path); // a damaged one asks nothing

struct TTempletInput
{
    std::array<TBitmap, TempletSlots> Pictures; // an empty one gives no layer
    QDate Date;
};
// Fills a new document and composes it. Answers the message for the user when it fails; the document is of no
// use then.
std::optional<QString> BuildTemplet(TqzImageVcl& img, const QString& path, const TTempletInput& input,
                                    const TAlmanac& almanac);
