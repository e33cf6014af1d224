#include "plugin_system/plugins/imu/calibrate_import_export.h"

#include <QProgressDialog>
#include <QVBoxLayout>

#include "core/download.h"
#include "core/job.h"
#include "core/resources.h"
#include "core/utf8.h"
#include "plugin_system/messages.h"
#include "plugin_system/plugins/imu/calibrate_window.h"
#include "widgets/controls.h"

namespace imu {

static constexpr int LONGEST_FILE = 64 * 1024;
static const QString FACTORY = "Factory Calibration";

static bool is_missing_file(const Failure &failure) {
    try {
        std::rethrow_exception(failure.exception);
    } catch (const HttpError &error) {
        return error.status == 404;
    } catch (...) {
        return false;
    }
}

static void show_malformed(const QString &reason, QWidget *parent) {
    const QString address = get_address("Support").toHtmlEscaped();
    show_error(FACTORY,
               QString("Factory calibration is malformed, please report this error to <a href=\"mailto:%1\">%1</a>")
                       .arg(address) +
                   reason,
               parent, Qt::RichText);
}

CalibrateImportExport::CalibrateImportExport(CalibrateWindow &window)
    : window_(window), text_(named(new QPlainTextEdit, "Calibration")) {
    auto *buttons = new QHBoxLayout;
    const auto add_button = [&](const QString &text, void (CalibrateImportExport::*clicked)()) {
        auto *button = named(new QPushButton(text));
        connect(button, &QPushButton::clicked, this, clicked);
        buttons->addWidget(button);
    };
    add_button("Restore Factory Calibration", &CalibrateImportExport::restore_factory_calibration);
    add_button("Export", &CalibrateImportExport::export_calibration);
    add_button("Import", &CalibrateImportExport::import_calibration);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(text_, 1);
    layout->addLayout(buttons);
}

void CalibrateImportExport::export_calibration() {
    window_.queue([device = window_.device] { return read_calibrations(device); },
                  [this](const auto &calibrations) { text_->setPlainText(format_imu_calibration(calibrations)); },
                  OnFailure::ignore,
                  [this](const Failure &failure) {
                      show_error("Calibration Export", "Could not read calibration from IMU Quorb: " + failure.text(),
                                 &window_);
                  });
}

void CalibrateImportExport::import_calibration() {
    std::vector<ImuCalibration> calibrations;
    try {
        calibrations = parse_imu_calibration(text_->toPlainText());
    } catch (const std::invalid_argument &) {
        return show_error("Calibration Import",
                          "Could not parse data, please check the syntax:\n"
                          "Each line starts with \"calibration type:\"\n"
                          "followed by the x, y and z calibration, separated by a comma.\n"
                          "Multiplier and Divider are written as \"mul/div\" ",
                          &window_);
    }
    write(calibrations, "Calibration Import", "Successfully imported calibration", "Could not import calibration: ");
}

void CalibrateImportExport::restore_factory_calibration() {
    auto *progress = new QProgressDialog("Downloading factory calibration", {}, 0, 0, &window_);
    progress->setWindowTitle(FACTORY);
    progress->setWindowModality(Qt::WindowModal);
    progress->setAutoClose(false);
    progress->show();
    run_job(
        progress,
        [url = get_imu_calibration_url(window_.tab.device_info()->uid)] {
            const QByteArray file = download_small_file(url);
            if (file.size() > LONGEST_FILE)
                throw std::length_error("The file is too large");
            return file;
        },
        [this, progress](const QByteArray &file) {
            delete progress;
            apply_factory_calibration(file);
        },
        [this, progress](const Failure &failure) {
            delete progress;
            if (is_missing_file(failure))
                show_information(FACTORY, "No factory calibration available", &window_);
            else
                show_error(FACTORY, "Could not download factory calibration", &window_);
        });
}

void CalibrateImportExport::apply_factory_calibration(const QByteArray &file) {
    const std::optional<QString> text = decode_utf8(file);
    if (!text)
        return show_malformed(":<br/><br/> The text is not UTF-8 encoded", &window_);
    text_->setPlainText("# This is the factory calibration\n\n" + *text);

    std::vector<ImuCalibration> calibrations;
    try {
        calibrations = parse_imu_calibration(*text);
    } catch (const std::invalid_argument &) {
        return show_malformed({}, &window_);
    }
    write(calibrations, FACTORY, "Successfully restored factory calibration", "Could not apply calibration: ");
}

void CalibrateImportExport::write(const std::vector<ImuCalibration> &calibrations, const QString &title,
                                  const QString &success, const QString &failure) {
    window_.queue(
        [device = window_.device, calibrations] { write_calibrations(device, calibrations); },
        [this, title, success] {
            window_.refresh_values();
            show_information(title, success, &window_);
        },
        OnFailure::ignore,
        [this, title, failure](const Failure &error) { show_error(title, failure + error.text(), &window_); });
}

} // namespace imu
