#include "paint/gradient_list.h"

#include "platform/files.h"
#include "platform/settings.h"
#include "platform/texts.h"
#include "raster/gradients.h"
#include "shell/commands.h"
#include "shell/main_window.h"
#include "shell/option_bar.h"
#include "ui/controls.h"

#include <QStandardItemModel>

namespace kvimage
{
constexpr int Fixed = 2; // items before the stored gradients
constexpr int MostEntries = 10000;

static QString UserFile()
{
    return UserDataPath() + "Colors.ini";
}

static QString ShippedFile()
{
    for (const char* folder : {"", "../../", "../"})
        if (const QString file = ProgramPath() + folder + "Colors.ini"; QFile::exists(file))
            return file;
    return {};
}

std::vector<TGradient> ReadGradients(const QString& file)
{
    const TIni ini(file);
    const auto number = [&](const QString& section, const QString& key) {
        return LenientInt(ini.Value(section, key).value_or(QString()));
    };
    const auto count = [&](const QString& section) {
        return std::clamp(number(section, "Count"), 0, MostEntries);
    };
    std::vector<TGradient> gradients(count("Application"));
    for (std::size_t i = 0; i < gradients.size(); ++i) {
        const QString section = QString::number(i + 1);
        gradients[i].resize(count(section));
        for (std::size_t k = 0; k < gradients[i].size(); ++k) {
            const QString stop = QString::number(k + 1);
            gradients[i][k] = {number(section, "Color" + stop), 0,
                               number(section, "Length" + stop) / 10000.0};
        }
    }
    return gradients;
}

std::vector<TGradient> StoredGradients()
{
    std::vector<TGradient> all = ReadGradients(ShippedFile());
    const std::vector<TGradient> own = ReadGradients(UserFile());
    all.insert(all.end(), own.begin(), own.end());
    return all;
}

QPixmap GradientPicture(const TGradient& stops, int width, int height)
{
    TBitmap picture(width, height);
    TCanvas canvas(picture);
    DrawGradientH(stops, canvas, 0, 0, width, height);
    return QPixmap::fromImage(picture.View());
}

static QComboBox* GradientList(TForm1& main)
{
    return main.OptionBar().Control<QComboBox>("OpnCB5");
}

void LoadJbColors(TForm1& main)
{
    const std::vector<TGradient> gradients = StoredGradients();
    QComboBox* const list = GradientList(main);
    list->clear();
    list->addItems({"新建渐变色...", "背景色与前景色渐变"});
    for (const TGradient& gradient : gradients)
        list->addItem(QIcon(GradientPicture(gradient, list->iconSize().width(), list->iconSize().height())),
                      {}, QVariant::fromValue(gradient));
    list->setCurrentIndex(gradients.empty() ? -1 : Fixed);
    qobject_cast<QStandardItemModel*>(list->model())->item(0)->setEnabled(TGradientEditor::Find("TForm17"));
}

static void ItemChosen(TForm1& main, int index)
{
    if (index != 0)
        return;
    const auto* const editor = TGradientEditor::Find("TForm17");
    const std::optional<int> section = editor ? (*editor)(main) : std::nullopt;
    QComboBox* const list = GradientList(main);
    if (section)
        LoadJbColors(main);
    list->setCurrentIndex(!section         ? 1
                          : *section == -1 ? list->count() - 1
                                           : int(ReadGradients(ShippedFile()).size()) + *section + 1);
}

static void MakeList(TForm1& main)
{
    QComboBox* const list = GradientList(main);
    list->setIconSize({160, 14});
    QObject::connect(list, &QComboBox::currentIndexChanged, list, [&main, list](int index) {
        main.OptionBar().Gradient.reset();
        if (index >= Fixed)
            main.OptionBar().Gradient = list->itemData(index).value<TGradient>();
    });
    QObject::connect(list, &QComboBox::activated, list, [&main](int index) { ItemChosen(main, index); });
    main.OptionBar().Control("Button1")->setVisible(
        IniReadInt("Application", "UseColorLV", 0, ProgramPath() + "qzimage.ini") == 1);
    LoadJbColors(main);
}

static const TStartStep gradients{50, "正在调入渐变色设置...", MakeList};
static const TCommands commands{{"Button1Click", [](TForm1& main) { GradientList(main)->showPopup(); }}};
}
