#pragma once

#include <QErrorMessage>

// Shows device reports to the user. Further ones are dropped while one is open. Its check box turns off all of its
// type.
class OnceMessage : public QErrorMessage {
public:
    using QErrorMessage::QErrorMessage;

    // The text is rich text. It also serves as the type if there is none.
    void report(const QString &title, const QString &text, const QString &type = {}) {
        if (isVisible())
            return;
        setWindowTitle(title);
        showMessage(text, type);
    }
};
