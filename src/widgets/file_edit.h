#pragma once

#include <QWidget>

class QLineEdit;
class QPushButton;

// The path of a file that the user types or chooses with "Browse".
class FileEdit : public QWidget {
    Q_OBJECT

public:
    explicit FileEdit(const QString &dialog_title, QWidget *parent = nullptr);

    QString path() const;
    void set_text(const QString &text);     // the path, or what is being done with the file
    void set_filter(const QString &filter); // for the dialog: "Plugins(*.bin);;All Files(*)"

    void set_label(const QString &text); // names the parts: edit_private_key, button_private_key_browse

signals:
    void path_changed();
    void path_chosen(); // in the dialog

private:
    void browse();

    const QString dialog_title_;
    QString filter_;
    QLineEdit *path_;
    QPushButton *browse_;
};
