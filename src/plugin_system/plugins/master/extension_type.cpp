#include "extension_type.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QShowEvent>

#include "plugin_system/plugin_base.h"
#include "plugin_system/save_and_tell.h"
#include "widgets/controls.h"
#include "widgets/utilities.h"

namespace master {

ExtensionType::ExtensionType(PluginBase &tab, const QuorbMaster &master)
    : QDialog(&tab, get_modeless_dialog_flags()),
      tab_(tab),
      master_(master),
      extension_(add_row(this, "Extension:", new QComboBox)),
      type_(add_row(this, "Type:", new QComboBox)),
      save_(named(new QPushButton("Save"), "Save")) {
    setWindowTitle("Configure Extension Type");
    setMinimumWidth(300); // room for the title
    extension_->addItems({"0", "1"});
    type_->addItems({"None", "Chibi", "RS485", "WIFI", "Ethernet", "WIFI 2.0"}); // by the device's numbers
    auto *close = named(new QPushButton("Close"), "Close");
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(save_, QDialogButtonBox::ApplyRole);
    buttons->addButton(close, QDialogButtonBox::RejectRole);
    form_layout(this)->addRow(buttons);

    connect(extension_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { read_type(); });
    connect(save_, &QPushButton::clicked, this, [this] { save_type(); });
    connect(close, &QPushButton::clicked, this, &QDialog::close);
    connect(&tab, &PluginBase::destroying, this, &QDialog::close);
}

// Also asks again for a type that wasn't answered the last time.
void ExtensionType::showEvent(QShowEvent *event) {
    QDialog::showEvent(event);
    if (!event->spontaneous())
        read_type();
}

void ExtensionType::read_type() {
    save_->setEnabled(false); // the type shown is still that of the other extension
    const auto extension = std::uint8_t(extension_->currentIndex());
    tab_.queue([master = master_, extension] { return master.get_extension_type(extension); },
               [this, extension](std::uint32_t type) {
                   if (extension != extension_->currentIndex())
                       return;
                   type_->setCurrentIndex(type < std::uint32_t(type_->count()) ? int(type) : 0);
                   save_->setEnabled(true);
               });
}

void ExtensionType::save_type() {
    const auto extension = std::uint8_t(extension_->currentIndex());
    const auto type = std::uint32_t(type_->currentIndex());
    save_and_tell(tab_, this, {"Extension Type", "Successfully saved extension type", "Could not save extension type"},
                  [master = master_, extension, type] {
                      master.set_extension_type(extension, type);
                      return master.get_extension_type(extension) == type;
                  });
}

} // namespace master
