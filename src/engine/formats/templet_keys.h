#pragma once
// Keys and values that both the writer and the builder of templates use.

#include "model/records.h"

#include <QChar>

constexpr const char* SlotButtons[] = {"Button", "Button1", "Button2"};
constexpr const char* SlotPictures[] = {"%UserSet%", "%UserSet1%", "%UserSet2%"};
constexpr const char* DayKeys[] = {"Mon", "Tues", "Wed", "Thurs", "Friday", "Sat", "Sun"};
constexpr const char* ColorKeys[] = {"SatColor", "SunColor", "JQColor"};
constexpr const char* FontStyleKeys[] = {"Bold", "Italic", "Underline", "StrikeOut"}; // by bit

// Settings of a text that a description names only when they are set.
constexpr struct
{
    const char* Key;
    int32_t TkvFont::*Value;
} TextKeys[] = {{"MaxWidth", &TkvFont::nMaxWidth},
                {"Align", &TkvFont::LineAlign},
                {"FrameStyle", &TkvFont::FrameStyle},
                {"FrameFill", &TkvFont::FillMode},
                {"FrameWidth", &TkvFont::FrameWidth}};
// The key "Letters" names the font of each letter by a character from here on: the text's own one, then
// "Font1" to "Font64".
constexpr QChar OwnFont = '0';

constexpr QChar StoredLineBreak = QChar::LineSeparator;
