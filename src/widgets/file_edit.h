#pragma once

#include <QWidget>

class QLineEdit;
class QPushButton;

// A field for a file path, with a "Browse" button.
class FileEdit : public QWidget {
    Q_OBJECT

public:
    explicit FileEdit(const QString &dialog_title, QWidget *parent = nullptr);

    QString path() const;
    void set_text(const QString &text);     // a path or a status message
    void set_filter(const QString &filter); // for the dialog, e.g. "Plugins(*.bin);;All Files(*)"

    void set_label(const QString &text); // names the parts: edit_private_key, button_private_key_browse

signals:
    void path_changed();
    void path_chosen(); // the user has chosen a file in the dialog

private:
    void browse();

    const QString dialog_title_;
    QString filter_;
    QLineEdit *path_;
    QPushButton *browse_;
};
