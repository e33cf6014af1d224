#pragma once

#include <QWidget>

class QCheckBox;
class QLineEdit;

// A secret with "Show Characters" beside it; hidden characters at first.
class SecretRow : public QWidget {
    Q_OBJECT

public:
    explicit SecretRow(int max_length, QWidget *parent = nullptr);

    // For "Use Authentication": unchecking it hides the row with its label and clears the secret, and filling in a
    // secret checks it. Call this after the row has its label.
    void show_with(QCheckBox *use_authentication);
    // For "Change Password": the row is enabled only while it is checked.
    void enable_with(QCheckBox *change);

    void set_max_length(int length);
    void set_secret(const QString &secret);
    QString secret() const;

    void set_label(const QString &text); // names the parts: edit_secret, check_secret_show_characters

private:
    void set_shown(bool shown);

    QLineEdit *edit_;
    QCheckBox *show_characters_;
    QCheckBox *use_authentication_ = nullptr;
};
