#pragma once

#include "oxa/board/config_text.h"
#include "oxa/oxa_tab.h"

namespace oxa {

// One extension of the board. The device daemon there drives it, and tells its settings in a file.
class ExtensionPage : public QWidget {
    Q_OBJECT

public:
    explicit ExtensionPage(const QString &title) : title(title) {}

    virtual void start_update_data() {} // while the page can be seen
    virtual void stop_update_data() {}

    const QString title;

signals:
    void config_replaced(); // the daemon has started anew, with what was saved
};

ExtensionPage *make_extension_page(const BoardContext &board, int position, const KeyValues &config);

} // namespace oxa
