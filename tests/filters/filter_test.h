#pragma once
// Runs a menu command through its real dialogs, by the words of tests/data/commands.tsv.

#include "docwindow/history.h"
#include "support/facts.h"
#include "support/golden.h"
#include "support/window_test.h"

class FilterTest : public WindowTest
{
protected:
    FilterTest();

    // The document becomes what the input describes, e.g. "FrCor=#FF0000 P(13,9) at(3,-2) sel(3,2,8,6,4)".
    void Load(const QString& input);
    // Runs the handler, does the words in its dialogs and ends with OK.
    //     TB=40  Edit1=0.5  Cb1=2  Rb2=true  PBColor1=#FF0000  Button1=click  answer=text
    //     PB=x,y clicks, PB=x,y>x,y drags, PB=Delete presses the key; close=ok, close=cancel.
    // After a word that opens another dialog, the next words go to that one.
    void Run(const QString& handler, const QString& words = {});
    // The same with code: `use` gets the open dialog and answers whether to press OK.
    void Run(const QString& handler, const std::function<bool(QDialog&)>& use);
    void Do(QDialog& dialog, const QString& words);
    // Lets `use` answer the next dialog, whoever opens it.
    void Answer(const std::function<bool(QDialog&)>& use);

    QStringList Steps() const; // the names of the undo steps
    TqzLayer& Layer() const { return img->Layers[img->CurrID]; }
    QString Pixels() const { return Fingerprint(Layer().Data); }

    QStringList messages; // each is answered with Yes

private:
    void Trigger(const QString& handler);
    int Open(QDialog& dialog);
    void Play(QDialog& dialog);
    void Set(QWidget& control, const QString& value);

    QStringList words;
    std::function<bool(QDialog&)> next;
};
