#pragma once
// What the writer and the builder of templates both spell.

#include <QChar>

constexpr const char* SlotButtons[] = {"Button", "Button1", "Button2"};
constexpr const char* SlotPictures[] = {"%UserSet%", "%UserSet1%", "%UserSet2%"};
constexpr const char* DayKeys[] = {"Mon", "Tues", "Wed", "Thurs", "Friday", "Sat", "Sun"};
constexpr const char* ColorKeys[] = {"SatColor", "SunColor", "JQColor"};
constexpr const char* FontStyleKeys[] = {"Bold", "Italic", "Underline", "StrikeOut"}; // by bit
constexpr QChar StoredLineBreak = QChar::LineSeparator;
