#pragma once

#include <QErrorMessage>

// Tells the user what a device has reported. Reports that come while the message is open are dropped, and its check box
// turns off all further ones of the same type.
class OnceMessage : public QErrorMessage {
public:
    using QErrorMessage::QErrorMessage;

    // Without a type each text is one of its own. The text is rich text.
    void report(const QString &title, const QString &text, const QString &type = {}) {
        if (isVisible())
            return;
        setWindowTitle(title);
        showMessage(text, type);
    }
};
