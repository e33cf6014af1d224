#pragma once

#include "oxa/settings/settings_page.h"

class QProgressBar;
class QPushButton;

namespace oxa {

// Shows how much of the memory card the board's file system uses, and expands it to the whole card.
class OXATabSettingsFileSystem final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsFileSystem(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override { check_.request_stop(); }

private:
    void show_utilization(const QString &report);
    void show_expandable(bool expandable);
    void expand();

    QLabel *const info_;
    QProgressBar *const bar_;
    QLabel *const bar_text_; // for macOS, where progress bars show no text
    QPushButton *const button_expand_;
    std::stop_source check_;
    std::unique_ptr<MainWindowLock> lock_;
};

int get_utilization(const QString &report); // used part of the card, in percent

} // namespace oxa
