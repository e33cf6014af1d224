#pragma once

#include <QWidget>

class QCheckBox;
class SecretRow;

namespace master {

// For a secret that an extension has stored. It stays as it is unless "Change Password" is checked.
class NewSecretEdit : public QWidget {
public:
    NewSecretEdit(const QString &change_text, int max_length);

    bool is_new() const; // otherwise the stored one is to stay
    QString text() const;
    void set_max_length(int length);

    void set_label(const QString &text);

private:
    QCheckBox *change_;
    SecretRow *secret_;
};

} // namespace master
