/*
 * Asks for one line of text in a modal question built on the stack, and returns what the field
 * holds once the dialog is accepted.
 */
#include "ui/ask_text.h"

#include "ui/dialog.h"

namespace
{
class TTextQuestion : public TDialog
{
public:
    TTextQuestion(QWidget* parent, const QString& caption, const QString& prompt) : TDialog(parent, caption)
    {
        setObjectName("TTextQuestion");
        if (!prompt.isEmpty())
            Body->addWidget(Text(this, "Label1", prompt));
        Body->addWidget(Edit1);
    }

    // Initialised after the TDialog base but before the constructor's body, which can therefore
    // already add it to the layout.
    QLineEdit* const Edit1 = Edit(this, "Edit1");
};
}

std::optional<QString> AskText(QWidget* parent, const QString& caption, const QString& prompt,
                               const QString& text)
{
    TTextQuestion dialog(parent, caption, prompt);
    dialog.Edit1->setText(text);
    if (ShowDialog(dialog) != QDialog::Accepted)
        return {};
    // An accepted empty field gives an optional holding an empty string, which callers can tell
    // from a cancelled dialog.
    return dialog.Edit1->text();
}
