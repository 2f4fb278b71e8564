#pragma once
// Message boxes and modal dialogs in the tests of both programs. Every test starts without answers: a message
// box or a dialog that it has not announced fails it. Nothing needs to be reset afterwards.
//
// A test answers dialogs by assigning DialogAnswer, and any number of message boxes by assigning
// MessageAnswer.

#include "ui/message.h"

#include <gmock/gmock.h>

#include <deque>

class TAnswers : public testing::EmptyTestEventListener
{
public:
    struct TExpected
    {
        QString text;
        int answer;
    };
    static inline std::deque<TExpected> Expected;

    static int OfMessage(const QString& text)
    {
        if (Expected.empty() || !text.contains(Expected.front().text)) {
            ADD_FAILURE() << "Unexpected message box: " << text.toStdString();
            return QMessageBox::Cancel;
        }
        const int answer = Expected.front().answer;
        Expected.pop_front();
        return answer;
    }

private:
    void OnTestStart(const testing::TestInfo&) override
    {
        MessageAnswer = OfMessage;
        DialogAnswer = [](QDialog& dialog) {
            ADD_FAILURE() << "Unexpected dialog: " << dialog.windowTitle().toStdString();
            return int(QDialog::Rejected);
        };
    }
    void OnTestEnd(const testing::TestInfo&) override
    {
        for (const TExpected& missing : std::exchange(Expected, {}))
            ADD_FAILURE() << "Missing message box: " << missing.text.toStdString();
    }
};

// The next message box must contain this text, and gets this answer. The test fails when it never comes.
inline void ExpectMessage(const QString& text, int answer = QMessageBox::Ok)
{
    TAnswers::Expected.push_back({text, answer});
    MessageAnswer = TAnswers::OfMessage;
}
