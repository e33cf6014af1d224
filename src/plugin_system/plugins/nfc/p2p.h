#pragma once

#include <QComboBox>

#include "bindings/quorblet_nfc.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/plugins/nfc/record_rows.h"

class QPlainTextEdit;
class QPushButton;

namespace nfc {

// Controls of the P2P mode: the module repeatedly exchanges messages with another one.
class P2P : public QWidget {
public:
    P2P(PluginBase &tab, const QuorbletNFC &device);

    void state_changed(int state);

private:
    bool reads() const { return operation_->currentIndex() == 0; }
    void show_operation();
    void start_discovery();
    void read_message();

    PluginBase &tab_;
    const QuorbletNFC device_;
    QComboBox *const operation_;
    QPlainTextEdit *const received_;
    QPushButton *const start_;
    std::optional<RecordRows> record_;
};

} // namespace nfc
