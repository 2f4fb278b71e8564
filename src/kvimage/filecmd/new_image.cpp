/*
 * Asks for the size, resolution and background of a new picture, and keeps named presets of them
 * in INI files. Show puts a set of values into the controls and Values reads them back; presets,
 * stored choices and the final answer all travel as TNewImage. Lengths stay as text in the chosen
 * unit, while Measure keeps their last valid size in pixels so that a change of unit can convert
 * them. Presets come from the program's file and then the user's, and new ones go to the user's
 * file.
 */
#include "filecmd/new_image.h"

#include "platform/files.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "shell/commands.h"
#include "ui/ask_text.h"
#include "ui/file_dialog.h"

#include <QFileInfo>
#include <QFormLayout>
#include <QGroupBox>

namespace kvimage
{
// The position in this list is the number stored in settings and presets, and also the index into
// UnitsPerInch, so the order must not change.
static const QStringList Units{"像素", "厘米", "英寸", "毫米"};
constexpr double UnitsPerInch[] = {0, 2.54, 1, 25.4};

static bool IsPixels(int unit)
{
    // An index outside the list, such as -1, counts as pixels. This keeps such an index, and the 0
    // of the first entry, out of the conversions.
    return unit < 1 || unit >= Units.size();
}

std::optional<int> LengthInPixels(const QString& text, int unit, int dpi)
{
    try {
        const double length = StrictReal(text);
        // 10 cm at 300 dpi are 10 * 300 / 2.54 = 1181.1, so 1181 pixels. Text that is no number
        // gives an empty result.
        return HalfUp(IsPixels(unit) ? length : length * dpi / UnitsPerInch[unit]);
    } catch (const TConvertError&) {
        return {};
    }
}

QString LengthInUnit(int pixels, int unit, int dpi)
{
    // 300 pixels at 300 dpi are one inch, which gives 25.4 in millimetres. The cast avoids an
    // integer division; dpi must not be 0.
    return NumberText(IsPixels(unit) ? pixels : double(pixels) / dpi * UnitsPerInch[unit]);
}

// The order matters: searches take the first match, so a preset of the program comes before a
// user's preset of the same name, and SavePreset writes to the last file.
static QStringList PresetFiles()
{
    return {ContentRootPath() + "NewList.ini", UserDataPath() + "NewList.ini"};
}

static int CountOf(const TIni& ini)
{
    // The limits keep a damaged file from causing a negative count or an endless search.
    return std::clamp(LenientInt(ini.Value("NewImage", "Count").value_or("0")), 0, 10000);
}

// The caller says what an entry without a Delete key means. Searches pass "1" and skip it;
// SavePreset passes "0" and so does not overwrite it.
static bool IsFree(const TIni& ini, int entry, const char* missing)
{
    return LenientInt(ini.Value(QString::number(entry), "Delete").value_or(missing)) != 0;
}

// Calls found(file, number, name) for each preset in use until it returns true.
template <class F> static void FindEntry(const F& found)
{
    for (const QString& file : PresetFiles()) {
        // Each file is open only for its turn in the loop. A callback that changes it must save it
        // before returning.
        TIni ini(file);
        for (int i = 1; i <= CountOf(ini); ++i)
            if (!IsFree(ini, i, "1") &&
                found(ini, QString::number(i), ini.Value(QString::number(i), "Name").value_or("未命名")))
                return;
    }
}

QStringList PresetNames()
{
    QStringList names;
    FindEntry([&](const TIni&, const QString&, const QString& name) {
        names << name;
        return false;
    });
    return names;
}

// Keys absent from the preset take their values from missing, which the dialog fills with what it
// shows at the moment.
std::optional<TNewImage> FindPreset(const QString& wanted, const TNewImage& missing)
{
    std::optional<TNewImage> preset;
    FindEntry([&](const TIni& ini, const QString& entry, const QString& name) {
        if (name != wanted)
            return false;
        const auto text = [&](const char* key, const QString& other) {
            return ini.Value(entry, key).value_or(other);
        };
        const auto number = [&](const char* key, int other) {
            return LenientInt(text(key, QString::number(other)));
        };
        // A preset has one unit for both lengths. If it is absent or out of range, the unit of the
        // current width is used.
        const int named = number("Unit", -1);
        const int unit = named >= 0 && named < Units.size() ? named : missing.WidthUnit;
        preset = {text("Width", missing.Width),
                  text("Height", missing.Height),
                  unit,
                  unit,
                  number("DPI", missing.DPI),
                  number("BackType", 0),
                  text("BackImage", missing.BackImage)};
        return true;
    });
    return preset;
}

bool SavePreset(const QString& name, const TNewImage& image)
{
    TIni ini(PresetFiles().last());
    const int count = CountOf(ini);
    int entry = 1;
    // Takes over the first deleted entry and raises the count only if there is none. With 3
    // entries of which the second is deleted, the preset becomes number 2 and the count stays 3;
    // with none deleted it becomes number 4.
    while (entry <= count && !IsFree(ini, entry, "0"))
        ++entry;
    if (entry > count)
        ini.SetValue("NewImage", "Count", QString::number(entry));
    const std::pair<const char*, QString> values[] = {{"Name", name},
                                                      {"Width", image.Width},
                                                      {"Height", image.Height},
                                                      {"Unit", QString::number(image.WidthUnit)},
                                                      {"DPI", QString::number(image.DPI)},
                                                      {"BackImage", image.BackImage},
                                                      {"BackType", QString::number(image.Background)},
                                                      {"Delete", "0"}};
    for (const auto& [key, value] : values)
        ini.SetValue(QString::number(entry), key, value);
    return ini.Save();
}

bool DeletePreset(const QString& wanted)
{
    bool deleted = false;
    FindEntry([&](TIni& ini, const QString& entry, const QString& name) {
        if (name != wanted)
            return false;
        // The entry is only marked, so the others keep their numbers and SavePreset can use the
        // place again. The result is false if the name isn't found or the file can't be saved.
        ini.SetValue(entry, "Delete", "1");
        deleted = ini.Save();
        return true;
    });
    return deleted;
}

TfrmNew::TfrmNew(QWidget* parent, const TNewImage& image) : TDialog(parent, "新建图像")
{
    Cb3 = List(this, "Cb3", {});
    QPushButton* const save = Button(this, "Button2", "存为预设");
    QPushButton* const remove = Button(this, "Button3", "删除预设");
    auto* presets = new QGroupBox("预设", this);
    presets->setLayout(InRow({Cb3, save, remove}));
    static_cast<QBoxLayout*>(presets->layout())->setStretch(0, 1);
    Body->addWidget(presets);

    Edit1 = NumberEdit(this, "Edit1");
    Edit2 = NumberEdit(this, "Edit2");
    Cb1 = List(this, "Cb1", Units);
    CB2 = List(this, "CB2", Units);
    // The lower limit also keeps the resolution from being 0, by which LengthInUnit divides.
    SpinEdit1 = Spin(this, "SpinEdit1", 10, 3000, 300);
    auto* form = new QFormLayout;
    form->addRow("宽度:", InRow({Edit1, Cb1}));
    form->addRow("高度:", InRow({Edit2, CB2}));
    auto* resolution = InRow({SpinEdit1, Text(this, "Label5", "像素/英寸")});
    resolution->addStretch();
    form->addRow("分辩率:", resolution);
    const char* const captions[] = {"白色", "背景色", "透明", ""};
    // The index of a button is the background number in TNewImage; Values and Show rely on this.
    for (int i = 0; i < 4; ++i)
        Rb[i] = Radio(this, QString("Rb%1").arg(i + 1), captions[i], i == 0);
    Rb[3]->setFixedHeight(Rb[0]->sizeHint().height()); // without a caption it would stand higher
    // The tooltip of this button holds the path of the background picture, and it is the only
    // place where the dialog keeps it.
    Label8 = Button(this, "Label8", "背景图片");
    // As close to its radio button as the texts of the others.
    Label8->setFixedWidth(Label8->fontMetrics().horizontalAdvance(Label8->text()) + 8);
    auto* picture = InRow({Rb[3], Label8});
    picture->setSpacing(2);
    auto* background = InRow({Rb[0], Rb[1], Rb[2]});
    background->addLayout(picture);
    background->addStretch();
    form->addRow("背景:", background);
    Body->addLayout(form);
    QPushButton* const byTemplate = Button(this, "Button1", "根据模板创建图像(&M)...");
    byTemplate->setEnabled(FindCommand("M2Click"));
    Buttons->insertWidget(0, byTemplate);
    Label8->setFlat(true);

    RefNewList({});
    Show(image);
    Edit1->setFocus();
    for (QLineEdit* edit : {Edit1, Edit2})
        connect(edit, &QLineEdit::textChanged, this, &TfrmNew::Measure);
    connect(SpinEdit1, &TSpinEdit::Changed, this, &TfrmNew::Measure);
    for (QComboBox* units : {Cb1, CB2})
        connect(units, &QComboBox::activated, this, &TfrmNew::ChooseUnit);
    connect(Rb[3], &QRadioButton::clicked, this, &TfrmNew::ChoosePicture);
    connect(Label8, &QPushButton::clicked, this, &TfrmNew::ChoosePicture);
    connect(Cb3, &QComboBox::activated, this, [this](int index) {
        // Row 0 is the entry for custom values and has no preset behind it.
        const auto preset = index > 0 ? FindPreset(Cb3->currentText(), Values()) : std::nullopt;
        if (!preset)
            return;
        const bool before = Rb[3]->isChecked();
        Show(*preset);
        // Asks for a file only if the preset has just switched to a background picture, not if one
        // was in use before.
        if (Rb[3]->isChecked() && !before)
            ChoosePicture();
    });
    connect(save, &QPushButton::clicked, this, &TfrmNew::AddPreset);
    connect(remove, &QPushButton::clicked, this, &TfrmNew::RemovePreset);
    connect(byTemplate, &QPushButton::clicked, this, [this] {
        // Set before reject, so that the caller finds it when the dialog has closed.
        fromtemplate = true;
        reject();
    });
}

TNewImage TfrmNew::Values() const
{
    int background = 0;
    // The loop ends at Picture without testing its button: if none of the first three is checked,
    // it must be that one.
    while (background < TNewImage::Picture && !Rb[background]->isChecked())
        ++background;
    return {Edit1->text(),      Edit2->text(), Cb1->currentIndex(), CB2->currentIndex(),
            SpinEdit1->Value(), background,    Label8->toolTip()};
}

QString TfrmNew::SizeText() const
{
    return Edit1->text() + " x " + Edit2->text() + ' ' + Cb1->currentText();
}

void TfrmNew::AskSizeOnly()
{
    setWindowTitle("自定义尺寸");
    auto* const form = findChild<QFormLayout*>();
    for (int row = 2; row < form->rowCount(); ++row) // after width and height
        form->setRowVisible(row, false);
    // The constructor keeps no pointer to the template button, so it is found by its object name.
    findChild<QWidget*>("Button1")->hide();
}

void TfrmNew::Show(const TNewImage& image)
{
    unit = image.WidthUnit;
    Cb1->setCurrentIndex(unit);
    CB2->setCurrentIndex(image.HeightUnit);
    SpinEdit1->SetValue(image.DPI);
    Edit1->setText(image.Width);
    Edit2->setText(image.Height);
    Label8->setToolTip(image.BackImage);
    // A number from a settings or preset file may be out of range; white is then chosen instead of
    // reading past the buttons.
    const bool known = image.Background >= 0 && image.Background <= TNewImage::Picture;
    Rb[known ? image.Background : TNewImage::White]->setChecked(true);
    // The constructor calls Show before any signal is connected, and later the unit lists send
    // none, so the pixel sizes are brought up to date explicitly.
    Measure();
}

void TfrmNew::Measure()
{
    // While a field is empty or half typed, the last valid length stays, so changing the unit
    // still has a size to convert.
    oldw = LengthInPixels(Edit1->text(), Cb1->currentIndex(), SpinEdit1->Value()).value_or(oldw);
    oldh = LengthInPixels(Edit2->text(), CB2->currentIndex(), SpinEdit1->Value()).value_or(oldh);
}

// Shows both lengths in another unit; in pixels they stay the same.
void TfrmNew::ChooseUnit(int chosen)
{
    if (std::exchange(unit, chosen) == chosen)
        return;
    // The copies are needed because setText triggers Measure, which overwrites both members. Going
    // from pixels to centimetres at 300 dpi, the new width text would make it read a height of 300
    // pixels as 300 cm, or 35433 pixels.
    const int width = oldw, height = oldh;
    Cb1->setCurrentIndex(unit);
    CB2->setCurrentIndex(unit);
    Edit1->setText(LengthInUnit(width, unit, SpinEdit1->Value()));
    Edit2->setText(LengthInUnit(height, unit, SpinEdit1->Value()));
}

void TfrmNew::ChoosePicture()
{
    const QString before = Label8->toolTip();
    const bool exists = QFileInfo(before).isFile();
    const std::vector<TFileType> types{{"All", {"gif", "jpg", "jpeg", "png", "bmp", "ico", "emf", "wmf"}},
                                       {"GIF Image", {"gif"}},
                                       {"JPEG Image File", {"jpg"}},
                                       {"JPEG Image File", {"jpeg"}},
                                       {"PNG Image", {"png"}},
                                       {"Bitmaps", {"bmp"}},
                                       {"Enhanced Metafiles", {"emf"}},
                                       {"Metafiles", {"wmf"}}};
    const QString path = ChooseFile(this, "背景图片", types, exists ? before : QString());
    if (!path.isEmpty())
        Label8->setToolTip(path);
    else if (!exists)
        Rb[TNewImage::White]->setChecked(true);
}

void TfrmNew::RefNewList(const QString& selected)
{
    Cb3->clear();
    Cb3->addItem("自定义");
    Cb3->addItems(PresetNames());
    // A name that isn't in the list gives -1, which becomes row 0, the custom entry.
    Cb3->setCurrentIndex(selected.isEmpty() ? 0 : std::max(0, Cb3->findText(selected)));
}

void TfrmNew::AddPreset()
{
    if (const std::optional<QString> name = AskText(this, "请输入预设名称：", {}, SizeText())) {
        if (!SavePreset(*name, Values()))
            ShowError(this, "保存预设失败！");
        // The list is read again even after a failed save; the name is then selected only if the
        // files contain it.
        RefNewList(*name);
    }
}

void TfrmNew::RemovePreset()
{
    // Row 0 is no preset and can't be deleted, so it gets the same message as a failed deletion.
    if (Cb3->currentIndex() > 0 && DeletePreset(Cb3->currentText()))
        RefNewList({});
    else
        ShowError(this, "不能删除当前选择的预设！");
}

void TfrmNew::accept()
{
    const int dpi = SpinEdit1->Value();
    // Unreadable text counts as 0, so the size check below refuses it together with lengths that
    // round to no pixel, such as 0.1 cm at 10 dpi. Empty fields are tested first because they have
    // messages of their own.
    const int width = LengthInPixels(Edit1->text(), Cb1->currentIndex(), dpi).value_or(0);
    const int height = LengthInPixels(Edit2->text(), CB2->currentIndex(), dpi).value_or(0);
    if (Edit1->text().trimmed().isEmpty())
        Refuse(Edit1, "请输入图像宽度。");
    else if (Edit2->text().trimmed().isEmpty())
        Refuse(Edit2, "请输入图像高度。");
    else if (width < 1 || height < 1)
        Refuse(width < 1 ? Edit1 : Edit2, "面积为 0 的图像是不存在的，请输入正确的图像宽度和高度。");
    else
        TDialog::accept();
}
}
