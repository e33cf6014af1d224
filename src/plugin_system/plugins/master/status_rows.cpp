#include "plugin_system/plugins/master/status_rows.h"

#include <QDialog>
#include <QLabel>
#include <QPushButton>

#include "widgets/controls.h"

namespace master {

StatusRows::StatusRows(QWidget *form, const QStringList &labels) {
    for (const QString &label : labels) {
        auto *value = add_row(form, label, new QLabel("-"));
        value->setTextFormat(Qt::PlainText); // values may contain names chosen by strangers
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        values_[label] = value;
    }
}

void StatusRows::show(const QString &label, const QString &value) const {
    values_.at(label)->setText(value);
}

void StatusRows::set_enabled(bool enabled) const {
    for (const auto &[label, value] : values_) {
        if (label == "Enabled:")
            continue;
        value->setEnabled(enabled);
        form_layout(value->parentWidget())->labelForField(value)->setEnabled(enabled);
    }
}

QSize size_with_values(const QWidget *form) {
    return form->sizeHint() + QSize(form->fontMetrics().horizontalAdvance(QString(20, '0')), 0);
}

QPushButton *make_close_button(QDialog *dialog) {
    auto *close = named(new QPushButton("Close"));
    QObject::connect(close, &QPushButton::clicked, dialog, &QDialog::close);
    return close;
}

QString ip_text(const std::array<std::uint8_t, 4> &address) {
    return QString("%1.%2.%3.%4").arg(address[0]).arg(address[1]).arg(address[2]).arg(address[3]);
}

QString mac_text(const std::array<std::uint8_t, 6> &address) {
    return QByteArray(reinterpret_cast<const char *>(address.data()), int(address.size())).toHex(':');
}

} // namespace master
