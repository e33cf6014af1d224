#pragma once

#include <QComboBox>
#include <QFormLayout>

#include "core/inventory.h"
#include "flashing/flash_tasks.h"
#include "widgets/file_edit.h"

// Where the published files of a sort lie on the server, and how the user reads their names.
struct FirmwareSource {
    QString path; // "quorbs/%1/quorb_%1_firmware_%2.bin", with the url part and "2_0_1"
    QString name; // "%1 Quorb firmware %2", with the display name and "2.0.1"
};

// What the user has chosen to be flashed. It stays valid while the window's choices are rebuilt.
struct FirmwareChoice {
    QString file;                   // a file of the user's own, or:
    QString url_part, display_name; // a published firmware
    Version version;

    bool is_custom() const { return !file.isEmpty(); }
    // Its content, from the disk or from the server, for a task. The texts belong to the failure to read the file.
    QByteArray obtain(FlashTask &task, const FirmwareSource &source, const TaskFailure &unreadable) const;
};

// The rows of a form in which a published firmware and its version, or a file, are chosen.
class FirmwareChooser final : public QObject {
    Q_OBJECT

public:
    static inline const QString CUSTOM = "Custom...";

    struct Texts {
        QString label;   // "Firmware:"
        QString name;    // of the widgets: "Quorb Firmware" gives combo_quorb_firmware
        QString browse;  // title of the file dialog
        QString filter;  // for its files
        QString missing; // warning about a file that there isn't
    };
    FirmwareChooser(QFormLayout *form, const Texts &texts);

    void set_published(const LatestFirmwares::Table &table); // what is chosen stays
    void set_filter(const QString &filter) { file_->set_filter(filter); }

    bool has_file() const { return !file_->path().isEmpty(); }
    void choose_custom();
    void choose(const QString &url_part);       // the first entry, as long as there is no such firmware
    void forget_choice() { url_part_.clear(); } // the next one begins with the newest version

    bool is_complete() const; // a published firmware, or a file that there is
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
    QString url_part_; // of what is chosen, whether it is published or not
};
