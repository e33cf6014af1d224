#pragma once

#include <QDialog>

#include "bindings/quorb_master.h"

class PluginBase;
class QComboBox;
class QPushButton;

namespace master {

// Tells the Master which extensions it carries. They keep their type themselves, so a new one has none yet.
class ExtensionType final : public QDialog {
public:
    ExtensionType(PluginBase &tab, const QuorbMaster &master);

private:
    void showEvent(QShowEvent *event) override;
    void read_type();
    void save_type();

    PluginBase &tab_;
    const QuorbMaster master_;
    QComboBox *extension_, *type_;
    QPushButton *save_;
};

} // namespace master
