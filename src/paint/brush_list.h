#pragma once
// The brush styles that the option bar offers: files of the shipped folder and of the user's own.

#include <QListWidget>

namespace kvimage
{
class TForm1;

// Drops down from the option bar.
class TBrushList : public QListWidget
{
    Q_OBJECT
public:
    explicit TBrushList(TForm1& main);

    void loadpenstyle();                    // the styles of the category
    void Choose(int row);                   // the option bar takes the style
    void Drop();                            // shows the list
    void ShowCategories();                  // their menu
    void TakeCategory(const QString& name); // empty: the styles outside all folders

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* target, QEvent* event) override;

private:
    QString Folder(bool user) const; // of the category
    void Add(const QString& entry);

    TForm1& main;
    QString category; // ends with "/"
};
}
