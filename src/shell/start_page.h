#pragma once

#include <QTextBrowser>

namespace kvimage
{
class TForm1;

// What stands in the middle while no document is open. Its links run commands.
class TStartPage : public QTextBrowser
{
    Q_OBJECT
public:
    TStartPage(QWidget* parent, TForm1& main);

protected:
    void doSetSource(const QUrl& name, QTextDocument::ResourceType type) override;

private:
    TForm1& main;
};
}
