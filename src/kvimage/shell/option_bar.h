#pragma once

#include "docwindow/tool_options.h"

#include <QHash>
#include <QWidget>

class QStackedLayout;
class QToolButton;

namespace kvimage
{
class TForm1;

// The bar under the tool bar with the options of the current tool. Its controls are the settings.
class TOptionBar : public QWidget
{
    Q_OBJECT
public:
    explicit TOptionBar(TForm1& main);

    void ShowOptions(int toolcode); // the panel of the tool
    void UnVisibleControl();        // no panel
    QWidget* VisiblePanel() const;  // null without one
    void HideSelectionSize();
    void Pressed(QWidget* target); // somewhere in the program: closes what has dropped down
    QString BalanceHint() const;   // what the white balance tool asks for

    // By its object name; T is its class.
    template <class T = QWidget> T* Control(const QString& name) const
    {
        return qobject_cast<T*>(controls.value(name));
    }

    TToolOptions Options(int toolcode) const;

    // The chosen items of the lists that drop down from the bar: brushes, gradients and shapes.
    struct TBrushStyle
    {
        QString File, Name;
        int Width = 1, Height = 1; // as drawn in the file
    } Brush;
    std::optional<std::vector<TColorListRcd>> Gradient; // none: from the background to the foreground colour
    QString ShapeFile;

private:
    friend class TPanel;

    void Show(std::initializer_list<const char*> names, bool on);
    void Connect();
    void ToggleSelectionSize(QWidget* button);
    void KeepBrushRatio(bool widthchanged);
    void RotationChanged();

    void MakePanels();
    void MakeSizePanel();

    TForm1& main;
    QHash<QString, QWidget*> controls;
    QStackedLayout* panels;
    QWidget* caption; // in place of a panel
    QWidget* second;  // a further row
    QWidget* size;    // drops down
    QToolButton* Image3;
};
}
