#include "oxa/settings/date_time.h"

#include <cstdlib>

#include <QComboBox>
#include <QDateEdit>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QTimeEdit>
#include <QVBoxLayout>

#include "core/job.h"
#include "oxa/board/process.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/messages.h"

namespace oxa {

static const QString TITLE = "Settings | Date/Time";

QString format_time_utc_offset(int seconds) {
    const int minutes = std::abs(seconds) / 60;
    const QString sign = seconds < 0 ? "-" : "+";
    if (minutes % 60 == 0)
        return "UTC" + sign + QString::number(minutes / 60);
    return QString("UTC%1%2:%3").arg(sign).arg(minutes / 60, 2, 10, QChar('0')).arg(minutes % 60, 2, 10, QChar('0'));
}

QString convert_from_posix(const QString &zone) {
    const QString name = QString(zone).remove("Etc/");
    if (!name.startsWith("GMT+") && !name.startsWith("GMT-"))
        return name;
    const int offset = -name.mid(3).toInt();
    return "UTC" + QString(offset > 0 ? "+" : "") + QString::number(offset);
}

const QStringList &get_common_zones() {
    static const QStringList ZONES = [] {
        static const QStringList AREAS{"Africa",   "America",   "Antarctica", "Arctic", "Asia",
                                       "Atlantic", "Australia", "Europe",     "Indian", "Pacific"};
        // Qt doesn't list aliases, such as these.
        QStringList zones{"Canada/Atlantic",
                          "Canada/Central",
                          "Canada/Eastern",
                          "Canada/Mountain",
                          "Canada/Newfoundland",
                          "Canada/Pacific",
                          "GMT",
                          "US/Alaska",
                          "US/Arizona",
                          "US/Central",
                          "US/Eastern",
                          "US/Hawaii",
                          "US/Mountain",
                          "US/Pacific",
                          "UTC"};
        for (const QByteArray &zone : QTimeZone::availableTimeZoneIds()) {
            if (AREAS.contains(QString(zone).section('/', 0, 0)))
                zones += zone;
        }
        zones.sort();
        return zones;
    }();
    return ZONES;
}

bool is_time_zone(const QString &name) {
    // A digit before any slash belongs to the offset of a rule, except in names like "EST5EDT".
    static const QRegularExpression NAME("^(?![^/]*\\d(?!.DT$))[A-Z][\\w+/-]*$");
    return name.contains(NAME);
}

// Returns this computer's time zone. Empty if it is unknown.
static QString get_local_zone() {
    const QByteArray zone = QTimeZone::systemTimeZoneId();
    return is_time_zone(zone) && QTimeZone(zone).isValid() ? QString(zone) : QString();
}

OXATabSettingsDateTime::OXATabSettingsDateTime(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services),
      zone_oxa_(new QComboBox),
      zone_local_(new QLineEdit("Collecting data...")),
      button_save_zone_(new QPushButton("Save Timezone")),
      button_sync_(new QPushButton("Update Quorb to Local Time")),
      label_reconfigure_(
          new QLabel("The OXA Quorb's timezone configuration is missing or incomplete. Please select a zone or "
                     "synchronize with local time configuration.")) {
    zone_oxa_->setObjectName("time_timezone_oxa");
    zone_oxa_->setEditable(true);
    zone_oxa_->setInsertPolicy(QComboBox::NoInsert);
    zone_oxa_->lineEdit()->setReadOnly(true);
    zone_oxa_->setCompleter(nullptr); // a completer would treat Enter as the choice of a zone
    zone_oxa_->addItems(get_common_zones());
    zone_oxa_->setCurrentIndex(-1);
    zone_oxa_->setEditText("Collecting data...");
    zone_local_->setObjectName("time_timezone_local");
    zone_local_->setReadOnly(true);
    button_save_zone_->setObjectName("save_timezone_button");
    button_sync_->setObjectName("time_sync_button");
    label_reconfigure_->setObjectName("oxa_reconfigure_label");
    label_reconfigure_->setWordWrap(true);
    label_reconfigure_->hide();

    auto *oxa = new QGroupBox("OXA Quorb"), *local = new QGroupBox("Local");
    auto *oxa_form = new QFormLayout(oxa), *local_form = new QFormLayout(local);
    oxa_ = add_clock(oxa_form, "oxa");
    oxa_form->addRow("Timezone:", zone_oxa_);
    oxa_form->addRow("", button_save_zone_);
    local_ = add_clock(local_form, "local");
    local_form->addRow("Timezone:", zone_local_);
    local_form->addRow("", button_sync_);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(oxa);
    layout->addWidget(local);
    layout->addWidget(label_reconfigure_);
    layout->addStretch();

    tick_.setInterval(1000);
    connect(&tick_, &QTimer::timeout, this, [this] {
        ++time_oxa_;
        ++time_local_;
        time_update_gui();
    });
    connect(zone_oxa_, qOverload<int>(&QComboBox::activated), this, [this] { button_save_zone_->setEnabled(true); });
    connect(button_save_zone_, &QPushButton::clicked, this, [this] {
        label_reconfigure_->hide();
        const QString zone = zone_oxa_->currentText();
        is_time_zone(zone) ? apply({set_oxa_timezone(zone)}) : time_start();
    });
    connect(button_sync_, &QPushButton::clicked, this, &OXATabSettingsDateTime::time_sync_clicked);
}

OXATabSettingsDateTime::Clock OXATabSettingsDateTime::add_clock(QFormLayout *form, const QString &name) {
    const Clock clock{new QDateEdit, new QTimeEdit};
    clock.date->setObjectName("time_date_" + name);
    clock.date->setDisplayFormat("dd. MMMM yyyy");
    clock.time->setObjectName("time_time_" + name);
    clock.time->setDisplayFormat("HH:mm:ss");
    for (QDateTimeEdit *edit : {static_cast<QDateTimeEdit *>(clock.date), static_cast<QDateTimeEdit *>(clock.time)}) {
        edit->setReadOnly(true);
        edit->setButtonSymbols(QAbstractSpinBox::NoButtons);
    }
    form->addRow("Date:", clock.date);
    form->addRow("Time:", clock.time);
    return clock;
}

void OXATabSettingsDateTime::Clock::show(const QDateTime &now) const {
    date->setDate(now.date());
    time->setTime(now.time());
}

void OXATabSettingsDateTime::tab_on_focus() {
    focused_ = true;
    time_start();
}

void OXATabSettingsDateTime::tab_off_focus() {
    focused_ = false;
    tick_.stop();
    reading_.request_stop();
}

void OXATabSettingsDateTime::time_start() {
    if (!focused_) // e.g. when apply() ends after the user has left the page
        return;
    reading_.request_stop(); // or its older time could arrive after the new one
    button_sync_->setEnabled(false);
    zone_oxa_->setEnabled(false); // the answer would overwrite a zone chosen meanwhile
    reading_ = run(
        "settings_time_get", {}, TITLE,
        "Error getting time from OXA Quorb:", [this](const QString &answer) { show_times(answer); },
        [this] { zone_oxa_->setEnabled(true); });
}

void OXATabSettingsDateTime::show_times(const QString &answer) {
    button_sync_->setEnabled(true);
    zone_oxa_->setEnabled(true);
    time_local_ = QDateTime::currentSecsSinceEpoch();
    const QStringList lines = answer.split('\n');
    bool is_number = false;
    const qint64 seconds = lines.value(0).toLongLong(&is_number);
    const QDateTime local = QDateTime::fromString(lines.value(1), Qt::ISODate);
    if (lines.size() < 3 || !is_number || !local.isValid())
        return show_error(TITLE, "Error parsing time from OXA Quorb:\n\nThe answer has an unknown format");

    time_oxa_ = seconds;
    fixed_time_oxa_ = local;
    const QString zone = lines[2];
    timezone_oxa_.reset();
    zone_oxa_->setCurrentIndex(zone_oxa_->findText(zone)); // position at which the list opens
    if (is_time_zone(zone)) {
        timezone_oxa_ = QTimeZone(zone.toUtf8());
        if (!timezone_oxa_->isValid()) // this computer may lack old names, such as "Europe/Kiev"
            timezone_oxa_ = QTimeZone(local.offsetFromUtc());
        zone_oxa_->setEditText(zone);
    } else {
        zone_oxa_->setEditText(zone.isEmpty() ? "Unknown" : "Unknown (" + convert_from_posix(zone) + ')');
        button_save_zone_->setEnabled(false);
    }
    label_reconfigure_->setVisible(!timezone_oxa_);

    const QString here = get_local_zone();
    zone_local_->setText(here.isEmpty()
                             ? "Unknown (" + format_time_utc_offset(QDateTime::currentDateTime().offsetFromUtc()) + ')'
                             : convert_from_posix(here));
    time_update_gui();
    tick_.start();
}

void OXATabSettingsDateTime::time_update_gui() {
    local_.show(QDateTime::fromSecsSinceEpoch(time_local_));
    oxa_.show(timezone_oxa_ ? QDateTime::fromSecsSinceEpoch(time_oxa_, *timezone_oxa_) : fixed_time_oxa_);
}

void OXATabSettingsDateTime::time_sync_clicked() {
    QString zone = get_local_zone();
    if (!zone.isEmpty()) {
        label_reconfigure_->hide();
    } else {
        const int offset = -QDateTime::currentDateTime().offsetFromUtc();
        MainWindowServices *window = get_main_window();
        if (offset % 3600 != 0) {
            window->show_status(
                "Failed to query local timezone.\nFallback without automatic daylight saving time support:\nUTC "
                "offset was not a whole amount of hours.");
            return apply({set_oxa_time()});
        }
        window->show_status(
            "Failed to query local timezone.\nUsing fallback without automatic daylight saving time support.");
        zone = QString("Etc/GMT%1%2").arg(offset < 0 ? "-" : "+").arg(std::abs(offset) / 3600);
    }
    apply({set_oxa_time(), set_oxa_timezone(zone)});
}

OXATabSettingsDateTime::Step OXATabSettingsDateTime::set_oxa_timezone(const QString &zone) {
    // Updates /etc/timezone, too, if it exists: Debian's Python packages prefer it.
    static const QString SCRIPT = R"(ln -sf "$0" /etc/localtime; [ ! -e /etc/timezone ] || echo "$1" >/etc/timezone)";
    const QString file = "/usr/share/zoneinfo/" + zone; // missing if the board's image is older than the zone's name
    const Command command{.executable = "/bin/sh", .arguments = {"-c", SCRIPT, file, zone}};
    return {.make_command = [command] { return command; }, .needed_file = file, .error = "Error setting timezone."};
}

OXATabSettingsDateTime::Step OXATabSettingsDateTime::set_oxa_time() {
    const auto make_command = [] {
        const QString now = QString::number(QDateTime::currentSecsSinceEpoch());
        return Command{.executable = "/bin/date", .arguments = {"+%s", "-u", "-s", "@" + now}};
    };
    return {.make_command = make_command, .needed_file = {}, .error = "Error syncing time."};
}

void OXATabSettingsDateTime::apply(const std::vector<Step> &steps) {
    zone_oxa_->setEnabled(false); // until the new time and zone have been read
    run_job(
        this,
        [session = board.session, steps] {
            QStringList errors;
            for (const auto &[make_command, needed_file, error] : steps) {
                try {
                    if (!needed_file.isEmpty())
                        File::open(session, needed_file);
                    const File nothing = File::open(session, "/dev/null");
                    const File nowhere = File::create(session, "/dev/null", 0666, ROOT, 0);
                    // The command may safely run twice, so retry it even if only the answer was late.
                    const Process process = session.retry(
                        [&] { return Process::start(session, make_command(), ROOT, {nothing, nowhere, nowhere}); });
                    if (process.wait_or_kill().state == QuorbOXA::PROCESS_STATE_ERROR)
                        errors += error;
                } catch (const std::exception &) {
                    errors += error;
                }
            }
            return errors;
        },
        [this](const QStringList &errors) {
            for (const QString &error : errors)
                show_failure(board.session, TITLE, error);
            time_start();
        });
}

} // namespace oxa
