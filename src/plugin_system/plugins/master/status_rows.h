#pragma once

#include <array>
#include <cstdint>
#include <map>

#include <QSize>
#include <QString>

class QDialog;
class QLabel;
class QPushButton;
class QWidget;

namespace master {

// Values with their labels, "-" until they are known. A handle: copy it into what updates them.
class StatusRows {
public:
    StatusRows(QWidget *form, const QStringList &labels);

    void show(const QString &label, const QString &value) const;
    void set_enabled(bool enabled) const; // all but "Enabled:"

private:
    std::map<QString, QLabel *> values_;
};

QSize size_with_values(const QWidget *form); // for the time when all are known
QPushButton *make_close_button(QDialog *dialog);

// "192.168.0.1" and "0a:1b:2c:3d:4e:5f".
QString ip_text(const std::array<std::uint8_t, 4> &address);
QString mac_text(const std::array<std::uint8_t, 6> &address);

} // namespace master
