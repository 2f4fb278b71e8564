#pragma once

#include <QWidget>

class QListWidget;

namespace kvimage
{
// The page with the shipped styles and the user's own.
class TStyleList : public QWidget
{
    Q_OBJECT
public:
    // `save` writes the layer's style into a file.
    TStyleList(QWidget* parent, std::function<bool(const QString& file)> save);

    void Deselect(); // when the layer no longer has the chosen style

signals:
    void Chosen(const QString& file);
    void Saved();

private:
    void Fill(const QString& chosen = {});
    void Save();

    const std::function<bool(const QString& file)> save;
    QListWidget* const list;
};
}
