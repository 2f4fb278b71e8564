/*
 * Lets the user pick a pattern and keeps it as a bitmap with a thumbnail. The list and the file
 * dialog go through Take, which loads a file; the clipboard goes straight to SetPattern. Chosen is
 * emitted after the new pattern is in place. SetPattern also forgets the list row, so code that
 * knows the row sets it afterwards.
 */
#include "paint/pattern_list.h"

#include "codecs/pictures.h"
#include "paint/drop_list.h"
#include "ui/clipboard.h"
#include "ui/dialog.h"
#include "ui/file_dialog.h"

#include <QMenu>

namespace kvimage
{
constexpr int Side = 64;

class TPatternPicker::TList : public TDropList
{
public:
    explicit TList(TPatternPicker& picker) : TDropList(picker, "ListView2", Side), picker(picker)
    {
        Fill(ListContent("Design", {"*.jpg", "*.jpeg", "*.bmp"}, TContentOf::Program),
             {.Thumbnail = StretchedThumbnail, .Caption = &TContentFile::Title});
        resize(SizeFor(6, 4));
        DropsAtPress(*picker.Image2);
    }

    void Drop() override { ShowBelow(*picker.Image2, picker.listed); }

    void Choose(int row) override
    {
        hide();
        picker.Take(Path(row), row);
    }

private:
    TPatternPicker& picker;
};

TPatternPicker::TPatternPicker(QWidget* parent, TSources sources) : QWidget(parent)
{
    Image2 = Text(this, "Image2", {});
    Image2->setFrameShape(QFrame::StyledPanel);
    // The frame takes its width on both sides, so a frame of 1 makes the label 66 wide and leaves
    // 64 for the thumbnail.
    Image2->setFixedSize(QSize(Side, Side) + 2 * QSize(Image2->frameWidth(), Image2->frameWidth()));
    Image2->setCursor(Qt::PointingHandCursor);
    ListView2 = new TList(*this);

    QHBoxLayout* const row = InRow({Image2});
    const auto add = [&](const QString& name, const QString& caption) {
        QPushButton* const button = Button(this, name, caption);
        row->addWidget(button);
        return button;
    };
    const auto drop = [this] { ListView2->Drop(); };
    QPushButton* const BitBtn5 = add("BitBtn5", "选择图案");
    if (sources == WithButtons) {
        connect(BitBtn5, &QPushButton::clicked, this, drop);
        connect(add("FromClipboard", "从剪贴板"), &QPushButton::clicked, this, &TPatternPicker::Paste);
        connect(add("FromFile", "从文件..."), &QPushButton::clicked, this, &TPatternPicker::Browse);
    } else {
        QMenu* const PopupMenu1 = Named(new QMenu(this), "PopupMenu1");
        PopupMenu1->addAction("从图案列表中选择", this, drop);
        QAction* const N3 = PopupMenu1->addAction("从剪贴板中载入", this, &TPatternPicker::Paste);
        PopupMenu1->addAction("从文件中载入", this, &TPatternPicker::Browse);
        // Checked at each opening, since the clipboard may have changed in between.
        connect(PopupMenu1, &QMenu::aboutToShow, this, [N3] { N3->setEnabled(ClipboardHasPicture()); });
        BitBtn5->setMenu(PopupMenu1);
    }
    row->setContentsMargins({});
    row->addStretch();
    setLayout(row);
    // The first pattern is loaded without Chosen, as the user did not pick it. If the list is
    // empty or the file fails, there is no pattern and the row stays -1.
    if (ListView2->count() > 0 && Load(ListView2->Path(0)))
        listed = 0;
}

void TPatternPicker::SetPattern(TBitmap pattern)
{
    // A picture of 32 bits keeps its alpha; other depths are brought to 24.
    if (pattern.Bits() != 32)
        pattern.SetBits(24);
    designbmp = std::move(pattern);
    listed = -1;
    Image2->setPixmap(designbmp.Empty() ? QPixmap()
                                        : QPixmap::fromImage(StretchedThumbnail(ImageOf(designbmp), Side)));
}

bool TPatternPicker::Load(const QString& file)
{
    std::optional<TBitmap> picture = LoadPicture(file);
    if (picture)
        SetPattern(std::move(*picture));
    // Moving the bitmap out does not empty the optional, so this still tells whether loading
    // worked.
    return picture.has_value();
}

void TPatternPicker::Take(const QString& file, int row)
{
    // A failed load does not reach SetPattern, so the old pattern and its row remain.
    if (!Load(file)) {
        ShowError(this, "载入图像失败！");
        return;
    }
    listed = row;
    emit Chosen();
}

void TPatternPicker::Paste()
{
    if (std::optional<TBitmap> picture = GetBmpFromClipboard1()) {
        SetPattern(std::move(*picture));
        emit Chosen();
    } else {
        ShowMessage(this, "剪贴板中没有图像。");
    }
}

void TPatternPicker::Browse()
{
    const QString file =
        ChooseFile(this, "选择图案", {{"位图文件、JPG和PNG图像", {"bmp", "jpg", "jpeg", "png"}}});
    // -1 because a file chosen here has no row in the list.
    if (!file.isEmpty())
        Take(file, -1);
}
}
