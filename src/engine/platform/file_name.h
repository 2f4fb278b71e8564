#pragma once

#include <QString>

#include <algorithm>

// Whether a typed name can be one file or folder: it is not blank, "." or "..", and it has no control
// character and none of \ / : * ? " < > |. Check before such a name becomes part of a path.
inline bool IsPlainFileName(const QString& name)
{
    const QString trimmed = name.trimmed();
    return !trimmed.isEmpty() && trimmed != "." && trimmed != ".." && std::ranges::none_of(name, [](QChar c) {
        return c < u' ' || QStringView(u"\\/:*?\"<>|").contains(c);
    });
}
