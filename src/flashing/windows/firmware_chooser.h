#pragma once

#include <QComboBox>
#include <QFormLayout>

#include "core/inventory.h"
#include "flashing/flash_tasks.h"
#include "widgets/file_edit.h"

// Patterns for the path of published files on the server, and for the name that is shown to the user.
struct FirmwareSource {
    QString path; // "quorbs/%1/quorb_%1_firmware_%2.bin", with the url part and "2_0_1"
    QString name; // "%1 Quorb firmware %2", with the display name and "2.0.1"
};

// Firmware chosen by the user. Stays valid when the window updates its lists.
struct FirmwareChoice {
    QString file;                   // a custom file, or:
    QString url_part, display_name; // a published firmware
    Version version;

    bool is_custom() const { return !file.isEmpty(); }
    // Reads the file, or downloads the published firmware. Call it in a task. Throws unreadable if reading fails.
    QByteArray obtain(FlashTask &task, const FirmwareSource &source, const TaskFailure &unreadable) const;
};

// Form rows for choosing a published firmware and its version, or a custom file.
class FirmwareChooser final : public QObject {
    Q_OBJECT

public:
    static inline const QString CUSTOM = "Custom...";

    struct Texts {
        QString label;   // "Firmware:"
        QString name;    // of the widgets: "Quorb Firmware" gives combo_quorb_firmware
        QString browse;  // title of the file dialog
        QString filter;  // of the file dialog
        QString missing; // warning if the file is missing
    };
    FirmwareChooser(QFormLayout *form, const Texts &texts);

    void set_published(const LatestFirmwares::Table &table); // keeps the selection
    void set_filter(const QString &filter) { file_->set_filter(filter); }

    bool has_file() const { return !file_->path().isEmpty(); }
    void choose_custom();
    void choose(const QString &url_part);       // selects the first entry until the firmware is published
    void forget_choice() { url_part_.clear(); } // the next choose() selects the newest version

    bool is_complete() const; // whether a published firmware or an existing file is chosen
    FirmwareChoice choice() const;

signals:
    void changed();

private:
    void show_versions(const QString &url_part);
    void update_state();

    QComboBox *const firmware_;
    QComboBox *const version_;
    FileEdit *const file_;
    QLabel *const warning_;
    LatestFirmwares::Table published_;
    QString url_part_; // of the chosen firmware, even if it isn't published
};
