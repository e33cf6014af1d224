#pragma once

#include <QDialog>

class QLabel;
class QProgressBar;
class QPushButton;

// Shows what a task is doing, and keeps the user from the windows behind it. It can only be closed with its button.
class ProgressDialog final : public QDialog {
    Q_OBJECT

public:
    explicit ProgressDialog(QWidget *window);

    void reset(const QString &title, int length); // with length 0 the end isn't known
    void update(int value);
    void remove_button();
    void show_done(const QString &text); // the button is "OK" now, and closes the dialog

signals:
    void cancelled();

protected:
    void reject() override;

private:
    QLabel *const label_;
    QProgressBar *const bar_;
    QPushButton *const button_;
    bool done_ = false;
};
