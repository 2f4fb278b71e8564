#pragma once
// The gradient lists "Colors.ini": the shipped one, which is never written, and the user's.

#include "platform/colors.h"

#include <QString>

#include <optional>
#include <vector>

using TGradient = std::vector<TColorListRcd>;

// Empty for a missing or damaged file. A gradient may have any number of stops, also none.
std::vector<TGradient> ReadGradients(const QString& file);
std::vector<TGradient> ShippedGradients();
std::vector<TGradient> UserGradients();
std::vector<TGradient> StoredGradients(); // the shipped ones, then the user's

// Whether the file would hold the same for both. The length of the last stop means nothing.
bool SameGradient(const TGradient& a, const TGradient& b);

// Answers the section (from 1) of the user's file that holds the same gradient already, else appends it and
// answers -1. Nothing when the file cannot be written.
std::optional<int> AddUserGradient(const TGradient& gradient);
// The later sections move up by one.
bool DeleteUserGradient(int section);
