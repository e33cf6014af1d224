#pragma once

#include <QWidget>

class QCheckBox;
class SecretRow;

namespace master {

// Replaces a secret that an extension has stored. It is kept unless the check box is checked.
class NewSecretEdit : public QWidget {
public:
    NewSecretEdit(const QString &change_text, int max_length);

    bool is_new() const; // false if the stored secret is to be kept
    QString text() const;
    void set_max_length(int length);

    void set_label(const QString &text);

private:
    QCheckBox *change_;
    SecretRow *secret_;
};

} // namespace master
