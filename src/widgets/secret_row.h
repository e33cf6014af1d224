#pragma once

#include <QWidget>

class QCheckBox;
class QLineEdit;

// A field for a secret, with a "Show Characters" check box. The characters are hidden at first.
class SecretRow : public QWidget {
    Q_OBJECT

public:
    explicit SecretRow(int max_length, QWidget *parent = nullptr);

    // For "Use Authentication": unchecking it hides the row with its label and clears the secret. set_secret() checks
    // it, or unchecks it for an empty secret. Call this after the row has got its label.
    void show_with(QCheckBox *use_authentication);
    // For "Change Password": the row is enabled only while that is checked.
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
