#include "flashing/windows/firmware_chooser.h"

#include <algorithm>

#include <QFile>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QSignalBlocker>

#include "flashing/firmware_download.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"

QByteArray FirmwareChoice::obtain(FlashTask &task, const FirmwareSource &source, const TaskFailure &unreadable) const {
    if (!is_custom()) {
        const QString number = get_version_string(version);
        return download_file(task, "firmwares/" + source.path.arg(url_part, QString(number).replace('.', '_')),
                             source.name.arg(display_name, number));
    }
    QFile firmware(file);
    if (!firmware.open(QIODevice::ReadOnly))
        throw unreadable;
    const QByteArray content = firmware.readAll();
    if (firmware.error() != QFile::NoError)
        throw unreadable;
    return content;
}

FirmwareChooser::FirmwareChooser(QFormLayout *form, const Texts &texts)
    : QObject(form->parentWidget()),
      firmware_(named(new QComboBox, texts.name)),
      version_(named(new QComboBox, texts.name + " Version")),
      file_(new FileEdit(texts.browse)),
      warning_(named(new QLabel(texts.missing), texts.name + " File Missing")) {
    version_->setAccessibleName("Version");
    file_->set_label(texts.name + " File");
    file_->set_filter(texts.filter);
    set_text_color(warning_, "red");
    warning_->setWordWrap(true);

    auto *firmware_and_version = new QHBoxLayout;
    firmware_and_version->addWidget(firmware_, 3);
    firmware_and_version->addWidget(version_, 1);
    auto *label = new QLabel(texts.label);
    label->setBuddy(firmware_);
    form->addRow(label, firmware_and_version);
    auto *file_and_warning = new QVBoxLayout;
    file_and_warning->addWidget(file_);
    file_and_warning->addWidget(warning_);
    form->addRow("", file_and_warning);

    connect(firmware_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [this] { show_versions(firmware_->currentData().toString()); });
    connect(file_, &FileEdit::path_changed, this, &FirmwareChooser::update_state);
    set_published({});
}

void FirmwareChooser::set_published(const LatestFirmwares::Table &table) {
    // If "Custom..." was the only entry, it wasn't chosen by the user, unless there is a file.
    const bool is_custom = firmware_->currentText() == CUSTOM && (has_file() || !published_.empty());
    published_ = table;
    {
        const QSignalBlocker silent(firmware_);
        firmware_->clear();
        if (!table.empty()) {
            std::vector<std::pair<QString, QString>> names;
            for (const auto &[url_part, firmware] : table)
                names.emplace_back(firmware.name, url_part);
            std::ranges::sort(names);
            firmware_->addItem("Select...");
            firmware_->insertSeparator(firmware_->count());
            for (const auto &[name, url_part] : names)
                firmware_->addItem(name, url_part);
            firmware_->insertSeparator(firmware_->count());
        }
        firmware_->addItem(CUSTOM);
    }
    if (is_custom)
        choose_custom();
    else
        choose(url_part_);
}

void FirmwareChooser::choose_custom() {
    const QSignalBlocker silent(firmware_);
    firmware_->setCurrentText(CUSTOM);
    show_versions({});
}

void FirmwareChooser::choose(const QString &url_part) {
    const QSignalBlocker silent(firmware_);
    firmware_->setCurrentIndex(url_part.isEmpty() ? 0 : std::max(0, firmware_->findData(url_part)));
    show_versions(url_part);
}

// Selects the newest version, which is the first one. Keeps the user's choice as long as the firmware is the same.
void FirmwareChooser::show_versions(const QString &url_part) {
    const QString picked = url_part == url_part_ && version_->currentIndex() > 0 ? version_->currentText() : QString();
    url_part_ = url_part;
    version_->clear();
    if (const auto published = published_.find(url_part); published != published_.end()) {
        for (const Version &version : published->second.firmware_versions)
            version_->addItem(get_version_string(version));
        version_->setCurrentIndex(std::max(0, version_->findText(picked)));
    }
    update_state();
}

void FirmwareChooser::update_state() {
    const bool custom = firmware_->currentText() == CUSTOM;
    firmware_->setEnabled(!published_.empty());
    version_->setEnabled(version_->count() > 0);
    file_->setEnabled(custom);
    warning_->setVisible(custom && has_file() && !QFileInfo(file_->path()).isFile());
    emit changed();
}

bool FirmwareChooser::is_complete() const {
    return firmware_->currentText() == CUSTOM ? QFileInfo(file_->path()).isFile() : version_->count() > 0;
}

FirmwareChoice FirmwareChooser::choice() const {
    if (firmware_->currentText() == CUSTOM)
        return {.file = file_->path()};
    const QString url_part = firmware_->currentData().toString();
    return {.url_part = url_part,
            .display_name = firmware_->currentText(),
            .version = published_.at(url_part).firmware_versions.at(size_t(version_->currentIndex()))};
}
