#pragma once

#include "oxa/board/config_text.h"
#include "oxa/oxa_tab.h"

namespace oxa {

// Page for one of the board's extensions. The device daemon there controls it, and writes its settings to a file.
class ExtensionPage : public QWidget {
    Q_OBJECT

public:
    explicit ExtensionPage(const QString &title) : title(title) {}

    virtual void start_update_data() {} // while the page is visible
    virtual void stop_update_data() {}

    const QString title;

signals:
    void config_replaced(); // the daemon has restarted with the saved settings
};

ExtensionPage *make_extension_page(const BoardContext &board, int position, const KeyValues &config);

} // namespace oxa
