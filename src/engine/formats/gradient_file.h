#pragma once
// The gradient lists "Colors.ini": the shipped one, which is never written, and the user's.

#include "platform/colors.h"

#include <QString>

#include <optional>
#include <vector>

using TGradient = std::vector<TColorListRcd>;

// Without those that are damaged. Each gradient has at least two stops.
std::vector<TGradient> ReadGradients(const QString& file);
std::vector<TGradient> ShippedGradients();
std::vector<TGradient> UserGradients();
std::vector<TGradient> StoredGradients(); // the shipped ones, then the user's

// Whether the file would hold the same for both. The length of the last stop means nothing.
bool SameGradient(const TGradient& a, const TGradient& b);

// Answers where (from 1) the user's list holds the same gradient already, else appends it and answers -1.
// Nothing when the file cannot be written. What is damaged stays in the file.
std::optional<int> AddUserGradient(const TGradient& gradient);
bool DeleteUserGradient(int place);
