#include "plugin_system/fallback_tabs.h"

#include <QVBoxLayout>

#include "bindings/quorblet_unknown.h"

namespace {

std::optional<CoprocessorDevice> make_module(IPConnection &ipcon, const DeviceInfo &info) {
    if (is_kvx(info.device_identifier))
        return {};
    return QuorbletUnknown(info.uid.get().toStdString(), ipcon);
}

std::optional<KVXUnknown> make_kvx(IPConnection &ipcon, const DeviceInfo &info) {
    if (!is_kvx(info.device_identifier))
        return {};
    return KVXUnknown(info.uid.get().toStdString(), ipcon);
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
    : UnknownTab(make_module(ipcon, *info), make_kvx(ipcon, *info), ipcon, info) {}

UnknownTab::UnknownTab(const std::optional<CoprocessorDevice> &module, const std::optional<KVXUnknown> &kvx,
                       IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
    : PluginBase(module ? Device(*module) : Device(*kvx), ipcon, info, {"Unknown", "unknown"}),
      module_(module),
      kvx_(kvx) {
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
