#pragma once

#include <QDialog>

class QLabel;
class QProgressBar;
class QPushButton;

// Shows the progress of a task, and blocks the windows behind it. It can't be closed while its button is hidden.
class ProgressDialog final : public QDialog {
    Q_OBJECT

public:
    explicit ProgressDialog(QWidget *window);

    void reset(const QString &title, int length); // length 0 means unknown
    void update(int value);
    void remove_button();
    void show_done(const QString &text); // the button becomes "OK", which closes the dialog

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
