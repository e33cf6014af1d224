#include "oxa/settings/file_system.h"

#include <algorithm>
#include <cmath>

#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

#include "core/settings.h"
#include "plugin_system/messages.h"
#include "widgets/utilities.h"

namespace oxa {

static const QString TITLE = "Settings | File System";

int get_utilization(const QString &report) {
    double card = 100, start = 0, partition = 100, file_system = 100;
    try {
        const auto sizes = nlohmann::json::parse(report.toStdString());
        card = sizes.at("card_size"), start = sizes.at("p1_start");
        partition = sizes.at("p1_size"), file_system = sizes.at("ext3_size");
    } catch (const nlohmann::json::exception &) {
        return 100;
    }
    if (card <= start)
        return 100;
    const double percent = std::ceil(std::min(partition, file_system) / (card - start) * 100);
    return percent >= 95 ? 100 : int(percent); // the few percent left aren't worth the risk of expanding
}

OXATabSettingsFileSystem::OXATabSettingsFileSystem(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services),
      info_(new QLabel(
          "<p>Depending on the image size and the capacity of the Micro-SD card you might not be using the total "
          "capacity of the Micro-SD card. In this case expanding the file system will provide you with some extra "
          "storage space.</p><p><b>Steps:</b></p><p>1. Make sure the OXA Quorb is powered from a reliable power "
          "source during the expansion process and do not power it off during the expansion process. This could "
          "damage the Micro-SD card and the data in it.</p><p>2. After clicking the Expand button the OXA Quorb "
          "will automatically reboot and then expand the file system. This process may take a moment. Depending on "
          "the size and speed of the Micro-SD card it can take 1 to 15 minutes until the OXA Quorb will show up "
          "again in Quorb Viewer.</p>")),
      bar_(new QProgressBar),
      bar_text_(new QLabel),
      button_expand_(new QPushButton("Reboot and Expand")) {
    info_->setObjectName("label_fs_expand_info");
    info_->setWordWrap(true);
    bar_->setObjectName("pbar_fs_capacity_utilization");
    bar_->setAlignment(Qt::AlignCenter);
    bar_->setFormat("");
    bar_->setRange(0, 0);
    bar_text_->setObjectName("label_pbar_fs_capacity_utilization");
    bar_text_->hide();
    button_expand_->setObjectName("pbutton_fs_expand");
    show_expandable(false);

    auto *utilization = new QHBoxLayout;
    utilization->addWidget(bar_);
    utilization->addWidget(bar_text_);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(info_);
    layout->addLayout(utilization);
    layout->addWidget(make_line());
    layout->addWidget(button_expand_, 0, Qt::AlignLeft);
    layout->addStretch();
    connect(button_expand_, &QPushButton::clicked, this, &OXATabSettingsFileSystem::expand);
}

void OXATabSettingsFileSystem::tab_on_focus() {
    check_ = run(
        "settings_fs_expand_check", {"/dev/mmcblk0"}, TITLE,
        "Error getting partition information:", [this](const QString &report) { show_utilization(report); },
        [this] {
            bar_->setRange(0, 100);
            bar_->setValue(0);
            bar_->setFormat("");
            bar_->setEnabled(false);
            bar_text_->hide();
            show_expandable(false);
        });
}

void OXATabSettingsFileSystem::show_utilization(const QString &report) {
    const int percent = get_utilization(report);
    const QString text = QString("Using %1% of total capacity").arg(percent);
    bar_->setEnabled(true);
    bar_->setRange(0, 100);
    bar_->setValue(percent);
#ifdef Q_OS_MACOS
    bar_text_->setText(text);
    bar_text_->setVisible(!get_use_fusion_gui_style());
#endif
    bar_->setFormat(text);
    show_expandable(percent < 100);
}

void OXATabSettingsFileSystem::show_expandable(bool expandable) {
    info_->setVisible(expandable);
    button_expand_->setEnabled(expandable);
}

void OXATabSettingsFileSystem::expand() {
    lock_ = std::make_unique<MainWindowLock>(this);
    run(
        "settings_fs_expand", {}, TITLE, "Error expanding file system:",
        [this](const QString &) {
            lock_ = nullptr;
            announce(TITLE, "File system expansion will be complete after reboot, rebooting OXA Quorb now.",
                     [this] { reboot_board(TITLE); });
        },
        [this] { lock_ = nullptr; });
}

} // namespace oxa
