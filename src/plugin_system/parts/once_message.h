#pragma once

#include <QErrorMessage>

// Shows device reports to the user. Further ones are dropped while one is open. Its check box turns off all of its
// type.
class OnceMessage : public QErrorMessage {
public:
    explicit OnceMessage(QWidget *parent) : QErrorMessage(parent) {
        // Reports arrive at any time. If they took the focus from a field, it would send a half-typed number.
        setAttribute(Qt::WA_ShowWithoutActivating);
    }

    // The text is rich text. It also serves as the type if there is none.
    void report(const QString &title, const QString &text, const QString &type = {}) {
        if (isVisible())
            return;
        setWindowTitle(title);
        showMessage(text, type);
    }
};
