#include "fallback_tabs.h"

#include <QVBoxLayout>

#include "bindings/kvx_unknown.h"
#include "bindings/quorblet_unknown.h"

namespace {

Device make_generic_device(IPConnection &ipcon, const DeviceInfo &info) {
    const std::string uid = info.uid.get().toStdString();
    if (is_kvx(info.device_identifier))
        return KVXUnknown(uid, ipcon);
    return QuorbletUnknown(uid, ipcon);
}

void show_centred(QWidget *tab, const QString &text) {
    auto *label = new QLabel(text);
    label->setTextFormat(Qt::PlainText);
    auto *layout = new QVBoxLayout(tab);
    layout->addStretch();
    layout->addWidget(label, 0, Qt::AlignHCenter);
    layout->addStretch();
}

} // namespace

ErrorTab::ErrorTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
    : PluginBase({}, ipcon, std::move(info), {"Error", "unknown"}) {
    show_centred(this, "An error occured while the tab for this Quorb or Quorblet was created.");
}

UnknownTab::UnknownTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
    : PluginBase(make_generic_device(ipcon, *info), ipcon, info, {"Unknown", "unknown"}) {
    const QString identifier = QString::number(info->device_identifier);
    const QStringList lines = {
        QString("The %1 with").arg(identifier.startsWith('1') ? "Quorb" : "Quorblet"),
        "",
        "   * Device Identifier: " + identifier,
        "   * UID: " + info->uid,
        "   * Position: " + info->position->toUpper(),
        "   * FW Version: " + get_version_string(info->firmware_version_installed),
        "",
        "is not yet supported.",
        "",
        "Please update Quorb Viewer!",
    };
    show_centred(this, lines.join('\n'));
}
