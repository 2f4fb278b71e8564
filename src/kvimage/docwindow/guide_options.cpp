/*
 * Loads and saves the guide settings through one table, which pairs the name of a setting with a
 * member of TGuideOptions and a fallback value. Load and Save both walk this table, so a new row
 * serves both.
 */
#include "docwindow/guide_options.h"

#include "platform/settings.h"
#include "shell/main_window.h"

namespace kvimage
{
const QString Section = QStringLiteral("ConsultLine");

struct TField
{
    const char* name;
    int TGuideOptions::*value;
    int other;
};

constexpr TField Fields[] = {
    {"AlignCL", &TGuideOptions::AlignCL, 1},
    {"AlignDoc", &TGuideOptions::AlignDoc, 0},
    {"AlignLayer", &TGuideOptions::AlignLayer, 0},
    {"AlignCenter", &TGuideOptions::AlignCenter, 0},
    {"ShowAICL", &TGuideOptions::ShowAICL, 0},
    {"Distance", &TGuideOptions::Distance, 8},
    {"Color", &TGuideOptions::Color, ColorOf(75, 255, 255)},
    {"Style", &TGuideOptions::Style, 2},
    {"AIColor", &TGuideOptions::AIColor, ColorOf(255, 0, 255)},
    {"AIStyle", &TGuideOptions::AIStyle, 1},
};

static TGuideOptions Load()
{
    // The members have no initial values, so one without a row in Fields would stay undefined.
    TGuideOptions options;
    for (const TField& field : Fields)
        options.*field.value = Setting(Section, field.name, field.other);
    return options;
}

TGuideOptions& GuideOptions()
{
    // Loaded once, at the first call. Callers share this object, so changes apply at once but last
    // beyond the session only after Save.
    static TGuideOptions options = Load();
    return options;
}

void TGuideOptions::Save() const
{
    for (const TField& field : Fields)
        RegWriteInt(Section, field.name, this->*field.value);
}
}
