#pragma once

#include "styledialog/values.h"

#include <QWidget>

class QComboBox;
class TRows;
class TSliderRow;

namespace kvimage
{
// The controls of one effect or of the blending options. They edit Values and know no layer.
class TSettingsPage : public QWidget
{
    Q_OBJECT
public:
    TSettingsPage(TForm1& main, TStylePage page, QWidget* parent);

    TStyleValues Values;
    void Fill(); // shows Values and emits nothing

signals:
    void Changed();
    void GradientsChanged(); // the editor has refilled all gradient lists

private:
    using TNumber = int TStyleValues::*;

    template <class T> void Set(T TStyleValues::*field, T value);
    void Touch();

    QComboBox* Choice(const QString& name, const QStringList& items, TNumber field);
    QWidget* Swatch(const QString& name, TColor TStyleValues::*field);
    QWidget* Switch(const QString& name, const QString& caption, bool TStyleValues::*field);
    TSliderRow* Number(const QString& name, const QString& caption, TNumber field, int min, int max);

    void AddMixing(bool colored);
    void AddBevelSides();
    void AddShape(bool offsets);
    void AddContour();
    void AddStrokeFill();
    void AddGradient(bool optional);
    void AddPattern();

    TForm1& main;
    TRows* const rows;
    std::vector<std::function<void()>> fills;   // each shows one value
    std::vector<std::function<void()>> enables; // also run after every change
    bool filling = false;
};
}
