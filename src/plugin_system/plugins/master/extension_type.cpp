#include "plugin_system/plugins/master/extension_type.h"

#include <QDialogButtonBox>
#include <QPushButton>

#include "plugin_system/parts/save_and_tell.h"
#include "widgets/controls.h"

namespace master {

ExtensionType::ExtensionType(PluginBase &tab, const QuorbMaster &master)
    : TabDialog(tab, "Configure Extension Type"),
      master_(master),
      extension_(add_row(this, "Extension:", new QComboBox)),
      type_(add_row(this, "Type:", new QComboBox)),
      save_(named(new QPushButton("Save"))) {
    setMinimumWidth(300); // room for the title
    extension_->addItems({"0", "1"});
    type_->addItems({"None", "Chibi", "RS485", "WIFI", "Ethernet", "WIFI 2.0"}); // indexed by the device's constants
    auto *close = named(new QPushButton("Close"));
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(save_, QDialogButtonBox::ApplyRole);
    buttons->addButton(close, QDialogButtonBox::RejectRole);
    form_layout(this)->addRow(buttons);

    connect(extension_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { read_type(); });
    connect(save_, &QPushButton::clicked, this, [this] { save_type(); });
    connect(close, &QPushButton::clicked, this, &QDialog::close);
    connect(this, &TabDialog::opened, this, &ExtensionType::read_type);
}

void ExtensionType::read_type() {
    save_->setEnabled(false); // until the type of the selected extension is known
    const auto extension = std::uint8_t(extension_->currentIndex());
    read([master = master_, extension] { return master.get_extension_type(extension); },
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
    save_and_tell(tab, this, {"Extension Type", "Successfully saved extension type", "Could not save extension type"},
                  [master = master_, extension, type] {
                      master.set_extension_type(extension, type);
                      return master.get_extension_type(extension) == type;
                  });
}

} // namespace master
