#pragma once
// The gradient lists "Colors.ini": the shipped one, which is never written, and the user's.

#include "platform/colors.h"

#include <QString>

#include <optional>
#include <vector>

using TGradient = std::vector<TColorListRcd>;

// Reads a list without its damaged gradients. Each gradient has at least two stops.
std::vector<TGradient> ReadGradients(const QString& file);
std::vector<TGradient> ShippedGradients();
std::vector<TGradient> UserGradients();
std::vector<TGradient> StoredGradients(); // the shipped ones, then the user's

// Whether the file would hold the same for both. The length of the last stop means nothing.
bool SameGradient(const TGradient& a, const TGradient& b);

// Returns the place, counted from 1, at which the user's list already holds the gradient. Otherwise appends
// it and returns -1, or nothing when the file cannot be written. Damaged gradients stay in the file.
std::optional<int> AddUserGradient(const TGradient& gradient);
bool DeleteUserGradient(int place);
