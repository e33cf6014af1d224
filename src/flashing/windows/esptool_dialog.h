#pragma once

#include <QDialog>
#include <QPlainTextEdit>
#include <QPushButton>

#include "flashing/esptool.h"

// Flashes an ESP32 main board and shows the output of esptool. Can't be closed while flashing.
class ESPToolDialog final : public QDialog {
    Q_OBJECT

public:
    explicit ESPToolDialog(QWidget *parent);

    void flash(const QString &port, const QByteArray &firmware, const QString &name);
    void reject() override;

private:
    void append(const QString &text);

    QPlainTextEdit *const log_;
    QPushButton *const button_close_;
};
