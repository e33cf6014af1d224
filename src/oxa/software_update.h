#pragma once

#include <vector>

#include <QDialog>

#include "oxa/oxa_tab.h"

class QLabel;
class QProgressBar;
class QPushButton;
class QTextEdit;

namespace oxa {

// Quorb Viewer on the board, or the bindings for one language there.
struct Software {
    QString name; // "quorbv", or a language such as "python"
    QString installed;
    QString latest = {}, display_name = {}; // empty until the manufacturer's list is read
    bool has_update = false;
};

// Updates the manufacturer's software on the board. If the dialog is closed during the installation, the current step
// is completed on the board, but no further one is started.
class OXAUpdateQuenloSoftwareDialog final : public QDialog {
    Q_OBJECT

public:
    OXAUpdateQuenloSoftwareDialog(QWidget *parent, const BoardContext &board);
    ~OXAUpdateQuenloSoftwareDialog() override;

signals:
    void installed_versions_read(const nlohmann::ordered_json &versions); // as printed by the script

private:
    enum State {
        STATE_INIT = 1,
        STATE_CHECKING_FOR_UPDATES,
        STATE_NO_UPDATES_AVAILABLE,
        STATE_UPDATES_AVAILABLE,
        STATE_UPDATE_IN_PROGRESS,
        STATE_UPDATE_DONE
    };

    void enter(State state, const QString &html);
    void fail(const QString &errors);
    void show_progress(int percent, const QString &text);

    void check();
    void show_updates(const std::vector<Software> &software);
    void update();
    void install(const std::vector<QByteArray> &packages);

    const BoardContext &board_;
    QTextEdit *const text_;
    QLabel *const progress_text_;
    QProgressBar *const bar_;
    QPushButton *const button_close_;
    QPushButton *const button_next_; // checks for updates, or installs them
    State state_ = STATE_INIT;

    std::vector<Software> updates_;
    std::stop_source job_;
};

} // namespace oxa
