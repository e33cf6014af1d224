#pragma once

#include <array>

#include "oxa/board/config_text.h"
#include "oxa/oxa_tab.h"

class QLabel;

namespace oxa {

class ExtensionPage;

// The extensions that are plugged onto the board, and their settings.
class OXATabExtension final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabExtension(const BoardContext &board);

    // What the board knows of the extensions "ext0" and "ext1", nothing where there is none.
    using Configs = std::array<std::optional<KeyValues>, 2>;
    void extension_query_finished(const Configs &configs);
    void show_extension(int index);

    void tab_on_focus() override;
    void tab_off_focus() override;

signals:
    void config_replaced(); // by the user: the board has to be asked again

private:
    QLabel *const label_status_;
    QTabWidget *const pages_;
    std::array<ExtensionPage *, 2> page_of_{}; // by the extension's position
    bool focused_ = false;
};

} // namespace oxa
