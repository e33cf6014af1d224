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

// Values with their labels, shown as "-" until they are known. Callbacks that update the values can hold a copy.
class StatusRows {
public:
    StatusRows(QWidget *form, const QStringList &labels);

    void show(const QString &label, const QString &value) const;
    void set_enabled(bool enabled) const; // except the row "Enabled:"

private:
    std::map<QString, QLabel *> values_;
};

QSize size_with_values(const QWidget *form); // with room for all values
QPushButton *make_close_button(QDialog *dialog);

// Format addresses as "192.168.0.1" and "0a:1b:2c:3d:4e:5f".
QString ip_text(const std::array<std::uint8_t, 4> &address);
QString mac_text(const std::array<std::uint8_t, 6> &address);

} // namespace master
