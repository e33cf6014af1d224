#pragma once

#include <array>

#include "oxa/board/config_text.h"
#include "oxa/oxa_tab.h"

class QLabel;

namespace oxa {

class ExtensionPage;

// Page for the board's extensions and their settings.
class OXATabExtension final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabExtension(const BoardContext &board);

    // Settings of the extensions "ext0" and "ext1"; nullopt if there is none.
    using Configs = std::array<std::optional<KeyValues>, 2>;
    void extension_query_finished(const Configs &configs);
    void show_extension(int index);

    void tab_on_focus() override;
    void tab_off_focus() override;

signals:
    void config_replaced(); // the user has saved new settings, which have to be read again

private:
    QLabel *const label_status_;
    QTabWidget *const pages_;
    std::array<ExtensionPage *, 2> page_of_{}; // by position; null if there is none
    bool focused_ = false;
};

} // namespace oxa
