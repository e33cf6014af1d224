#include "oxa/settings/quorbd.h"

#include <QComboBox>
#include <QFormLayout>
#include <QHostAddress>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

#include "core/job.h"
#include "core/latin1.h"
#include "oxa/board/file_changes.h"
#include "oxa/board/power.h"
#include "plugin_system/messages.h"
#include "widgets/address_edit.h"
#include "widgets/controls.h"

namespace oxa {

namespace {

const QString TITLE = "Settings | Quorb Daemon", PATH = "/etc/quorbd.conf";
const QStringList LED_TRIGGERS{"cpu", "gpio", "heartbeat", "mmc", "off", "on"};

QSpinBox *make_spin(const QString &name, int minimum, int maximum, const QString &suffix = {}) {
    auto *spin = with_name(new QSpinBox, name);
    spin->setRange(minimum, maximum);
    spin->setSuffix(suffix);
    return spin;
}

QComboBox *make_choice(const QString &name, const QStringList &items) {
    auto *combo = with_name(new QComboBox, name);
    combo->addItems(items);
    return combo;
}

} // namespace

OXATabSettingsQuorbd::OXATabSettingsQuorbd(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services),
      secret_(with_name(new QLineEdit, "ledit_quorbd_secret")),
      button_refresh_(with_name(new QPushButton("Refresh"), "pbutton_quorbd_refresh")),
      button_save_(with_name(new QPushButton("Save and Restart Quorb Daemon"), "pbutton_quorbd_save")) {
    auto *port = make_spin("sbox_quorbd_lp", 0, 65535), *websocket_port = make_spin("sbox_quorbd_lwsp", 0, 65535);
    auto *spi_delay = make_spin("sbox_quorbd_spi_dly", 50, 2000000, " microseconds");
    auto *rs485_delay = make_spin("sbox_quorbd_rs485_dly", 50, 2000000, " microseconds");
    auto *log_level = make_choice("cbox_quorbd_ll", {"Error", "Warn", "Info", "Debug"});
    auto *green = make_choice("cbox_quorbd_gt", LED_TRIGGERS), *red = make_choice("cbox_quorbd_rt", LED_TRIGGERS);
    secret_->setEchoMode(QLineEdit::Password);
    button_save_->setEnabled(false);

    auto *form = new QFormLayout(this);
    auto *address = add_row(form, "Listen Address:", new IpEdit);
    address->set_names("sbox_quorbd_la_ip");
    form->addRow("Port:", port);
    form->addRow("WebSocket Port:", websocket_port);
    form->addRow("Authentication Secret:", secret_);
    form->addRow("Log Level:", log_level);
    form->addRow("SPI Poll Delay:", spi_delay);
    form->addRow("RS485 Poll Delay:", rs485_delay);
    form->addRow("Red LED Trigger:", red);
    form->addRow("Green LED Trigger:", green);
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(button_refresh_);
    buttons->addWidget(button_save_);
    form->addRow("", buttons);

    // Keys that are missing in the file are appended in this order.
    add_address("listen.address", "0.0.0.0", address);
    add_spin("listen.plain_port", "4223", port);
    add_spin("listen.websocket_port", "0", websocket_port);
    fields_.push_back({"authentication.secret", "", [this](const QString &secret) { secret_->setText(secret); },
                       [this] { return secret_->text(); }});
    connect(secret_, &QLineEdit::textChanged, this, &OXATabSettingsQuorbd::quorbd_settings_changed);
    add_choice("log.level", "info", log_level);
    add_choice("led_trigger.green", "heartbeat", green);
    add_choice("led_trigger.red", "off", red);
    add_spin("poll_delay.spi", "50", spi_delay);
    add_spin("poll_delay.rs485", "4000", rs485_delay);

    lock_while_working(this); // the answer would overwrite changes made meanwhile
    connect(button_refresh_, &QPushButton::clicked, this, &OXATabSettingsQuorbd::refresh);
    connect(button_save_, &QPushButton::clicked, this, &OXATabSettingsQuorbd::save);
}

void OXATabSettingsQuorbd::add_spin(const QString &key, const QString &fallback, QSpinBox *spin) {
    fields_.push_back({key, fallback, [spin](const QString &text) { spin->setValue(text.toInt()); },
                       [spin] { return QString::number(spin->value()); }});
    connect(spin, qOverload<int>(&QSpinBox::valueChanged), this, &OXATabSettingsQuorbd::quorbd_settings_changed);
}

// An unknown value leaves the selection unchanged.
void OXATabSettingsQuorbd::add_choice(const QString &key, const QString &fallback, QComboBox *combo) {
    const auto show = [combo](const QString &word) {
        if (const int index = combo->findText(word, Qt::MatchFixedString); index >= 0)
            combo->setCurrentIndex(index);
    };
    fields_.push_back({key, fallback, show, [combo] { return combo->currentText().toLower(); }});
    connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &OXATabSettingsQuorbd::quorbd_settings_changed);
}

// edit can only show an IPv4 address. Anything else, such as a host name, disables it and is kept.
void OXATabSettingsQuorbd::add_address(const QString &key, const QString &fallback, IpEdit *edit) {
    const auto foreign = std::make_shared<QString>();
    const auto show = [edit, foreign](const QString &text) {
        const QStringList parts = text.split('.');
        const bool is_address = parts.size() == 4 && QHostAddress(text).protocol() == QAbstractSocket::IPv4Protocol;
        *foreign = is_address ? QString() : text;
        edit->setEnabled(is_address);
        edit->setToolTip(foreign->toHtmlEscaped());
        if (is_address)
            edit->set_address({uint8_t(parts[0].toInt()), uint8_t(parts[1].toInt()), uint8_t(parts[2].toInt()),
                               uint8_t(parts[3].toInt())});
    };
    const auto value = [edit, foreign] {
        const auto [a, b, c, d] = edit->address();
        return foreign->isEmpty() ? QString("%1.%2.%3.%4").arg(a).arg(b).arg(c).arg(d) : *foreign;
    };
    fields_.push_back({key, fallback, show, value});
    for (QSpinBox *box : edit->findChildren<QSpinBox *>())
        connect(box, qOverload<int>(&QSpinBox::valueChanged), this, &OXATabSettingsQuorbd::quorbd_settings_changed);
}

void OXATabSettingsQuorbd::quorbd_settings_changed() {
    if (!filling_)
        button_save_->setEnabled(config_.has_value());
}

void OXATabSettingsQuorbd::refresh() {
    config_.reset(); // after a failure, outdated settings must not be saved
    button_save_->setEnabled(false);
    refresh_.request_stop();
    begin_work(button_refresh_, "Refreshing...");
    refresh_ = run_job(
        this, [session = board.session] { return KeyValues::parse(read_text_file(session, PATH)); },
        [this](const std::optional<KeyValues> &config) {
            end_work();
            config_ = config;
            if (config)
                update_quorbd_widget_data();
            else
                show_error(TITLE, "Error reading quorbd config file.");
        },
        [this](const Failure &failure) {
            end_work();
            const auto error = failure_as<FileError>(failure);
            show_failure(board.session, TITLE,
                         error && error->step == QString("opening") ? "Error opening quorbd config file."
                                                                    : "Error reading quorbd config file.");
        });
}

void OXATabSettingsQuorbd::update_quorbd_widget_data() {
    filling_ = true;
    for (const Field &field : fields_)
        field.show(config_->value(field.key, field.fallback));
    filling_ = false;
}

void OXATabSettingsQuorbd::save() {
    KeyValues config = *config_;
    try {
        ascii(secret_->text(), "Authentication Secret"); // a secret with other characters would lock out all users
        if (secret_->text() != secret_->text().trimmed())
            throw std::invalid_argument("The secret must not begin or end with a space.");
        for (const Field &field : fields_)
            config.set(field.key, field.value());
    } catch (const std::invalid_argument &error) {
        return show_error(TITLE, error.what());
    }

    lock_ = std::make_unique<MainWindowLock>(this);
    run_job(
        this,
        [session = board.session, scripts = board.scripts, text = config.to_text().toUtf8()] {
            write_file(session, scripts, PATH, text, 0500, 0700); // contains the secret
        },
        [this, config] {
            lock_ = nullptr;
            config_ = config;
            announce(TITLE, "Saved configuration successfully, will now restart Quorb Daemon.",
                     [this] { run_job(this, [scripts = board.scripts] { restart_daemon(scripts); }); });
        },
        [this](const Failure &failure) {
            lock_ = nullptr;
            const auto error = failure_as<FileError>(failure);
            show_failure(board.session, TITLE,
                         error && error->step == QString("opening") ? "Error opening quorbd config file."
                                                                    : "Error writing quorbd config file.");
        });
}

} // namespace oxa
