#pragma once

#include <functional>

#include <QObject>

class QComboBox;
class QLabel;
class QLineEdit;

// Shows the label of a field in red while the field isn't complete:
//
//     name_check_ = new FieldCheck(label, [edit] { return !edit->text().isEmpty(); });
//     name_check_->watch(edit);
//     connect(name_check_, &FieldCheck::flipped, this, &QWizardPage::completeChanged);
class FieldCheck final : public QObject {
    Q_OBJECT

public:
    FieldCheck(QLabel *label, std::function<bool()> is_complete);

    void watch(QLineEdit *edit);
    void watch(QComboBox *combo); // its selection and, if editable, its text
    void update();
    bool is_complete() const { return complete_; }

signals:
    void flipped();

private:
    QLabel *const label_;
    const std::function<bool()> is_complete_;
    bool complete_ = true;
};
