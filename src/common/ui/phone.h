#pragma once

#include <QString>

#include <functional>

class QWidget;

// Hands a file to the phone transfer program kvsvr, which is started when it does not run. Without `file`
// that program only comes to the front. `file` is called once the program is found; it returns the path, or
// nothing after a failure that it has reported.
void SendToPhone(QWidget* parent, const std::function<QString()>& file);
