#pragma once

#include <stop_token>

#include "oxa/oxa_tab.h"

class QComboBox;
class QLabel;
class QProgressBar;
class QPushButton;
class QStackedWidget;

namespace oxa {

class SystemLog;

// Page to read and save the board's system logs. They are downloaded on request, one at a time.
class OXATabImportExportSystemLogs final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabImportExportSystemLogs(const BoardContext &board);

    void tab_on_focus() override;
    void tab_off_focus() override {}

private:
    void add_log(const QString &name, const QString &path);
    SystemLog *current_log() const;
    void refresh_log();
    void cancel_download();
    void show_download(bool running);
    void save_log();

    QComboBox *const combo_log_;
    QStackedWidget *const logs_;
    QLabel *const label_download_;
    QProgressBar *const progress_download_;
    QPushButton *const button_cancel_, *const button_refresh_;
    std::stop_source download_;
};

} // namespace oxa
