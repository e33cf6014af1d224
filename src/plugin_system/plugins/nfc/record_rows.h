#pragma once

#include <functional>
#include <optional>

#include "plugin_system/plugins/nfc/ndef.h"

class QComboBox;
class QFormLayout;
class QLineEdit;

namespace nfc {

using Complain = std::function<void(const QString &problem)>;

constexpr const char *CANNOT_START_DISCOVERY = "Quorblet not in correct state to start discovery.";

// Form rows for the record that a module sends: a text or a URI.
class RecordRows {
public:
    RecordRows(QFormLayout *form, const QString &no_prefix);

    void set_shown(bool shown);
    std::optional<Bytes> message(const Complain &complain) const; // calls complain if it returns nullopt

private:
    bool is_uri() const;
    void update();

    QComboBox *const type_, *const prefix_;
    QLineEdit *const text_, *const uri_;
    bool shown_ = true;
};

} // namespace nfc
