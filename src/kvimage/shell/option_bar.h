#pragma once

#include "docwindow/tool_options.h"

#include <QHash>
#include <QWidget>

class QComboBox;
class QLabel;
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
    void Pressed(QWidget* target); // a press on any widget closes the selection size panel
    QString BalanceHint() const;   // what the white balance tool asks for

    // A control by its object name; for tests and the bar itself.
    template <class T = QWidget> T* Control(const QString& name) const
    {
        return qobject_cast<T*>(controls.value(name));
    }

    TToolOptions Options(int toolcode) const;

    void SetFillColor(TColor color); // of shapes
    void SetBrushSpacing(int spacing);
    void SetBrushSize(TSize size);
    void SetBrushRotation(int degrees, bool random); // 0 degrees: none
    void ShowMeasured(const QString& text);

    // Controls that other folders fill: the list of gradients with the button that opens it, and the samples
    // of the chosen brush and the chosen shape.
    QComboBox& GradientBox() const;
    void ShowGradientButton(bool on);
    struct TChoice
    {
        QLabel *Sample, *Label, *Caption; // its picture, and the texts before and after it
        QWidget* Button;                  // opens the menu of the categories
    };
    TChoice BrushChoice() const, ShapeChoice() const;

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

    void wheelEvent(QWheelEvent* event) override;
    bool eventFilter(QObject* target, QEvent* event) override;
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
    QWidget* caption; // shown while the tool has no panel
    QWidget* second;  // a second row, below the bar, for the tools that lighten and darken
    QWidget* size;    // the selection size panel, which drops down from its buttons
    QToolButton* Image3;
};
}
