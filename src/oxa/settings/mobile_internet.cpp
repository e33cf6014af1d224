#include "oxa/settings/mobile_internet.h"

#include <QComboBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QScrollArea>
#include <QVBoxLayout>

#include "core/characters.h"
#include "core/job.h"
#include "oxa/settings/mobile_presets.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/secret_row.h"

namespace oxa {

namespace {

const QString TITLE = "Settings | Mobile Internet", SCRIPT = "settings_mobile_internet", DEFAULT_DIAL = "*99#";

struct StatusRow {
    const char *key, *label;
};
const StatusRow STATUS_ROWS[] = {
    {"status", "Status:"}, {"signal_quality", "Signal Quality:"}, {"interface", "Interface:"},
    {"ip", "IP:"},         {"subnet_mask", "Subnet Mask:"},       {"gateway", "Gateway:"},
    {"dns", "DNS:"}};

void add_secret_row(QFormLayout *form, const QString &label, SecretRow *row, const QString &name) {
    add_row(form, label, row);
    row->findChild<QLineEdit *>()->setObjectName("ledit_mi_" + name);
    row->findChild<QCheckBox *>()->setObjectName("chkbox_mi_" + name);
}

// error_text describes the syntax error, but never quotes the answer, which contains secrets.
QJsonObject parse(const QString &answer, QString &error_text) {
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(answer.toUtf8(), &error);
    if (error.error != QJsonParseError::NoError)
        error_text = error.errorString();
    return document.object();
}

// Returns the message for an exit code of "CONNECT". If it is empty, the script's own error has to be shown.
QString explain(int exit_code) {
    switch (exit_code) {
    case 2:
        return "Make sure the configuration is correct, the device is working properly, signal is strong enough and "
               "the modem is getting enough power. Try unplugging and re-plugging the modem.";
    case 3:
        return "systemd service creation failed.";
    case 4:
        return "systemd service execution failed.";
    case 7:
    case 8:
        return "Selected device unavailable. Try unplugging and re-plugging the modem.";
    case 12:
        return "Wrong SIM card PIN.";
    case 13:
    case 98:
        return "Could not register to a network. Most probably signal is not strong enough.";
    default:
        return "";
    }
}

} // namespace

OXATabSettingsMobileInternet::OXATabSettingsMobileInternet(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services),
      content_(make_page_area("sarea_mi")),
      modem_(with_name(new QComboBox, "cbox_mi_modem")),
      dial_(with_name(new QLineEdit, "ledit_mi_dial")),
      apn_(with_name(new QLineEdit, "ledit_mi_apn")),
      username_(with_name(new QLineEdit, "ledit_mi_username")),
      password_(new SecretRow(32767)),
      pin_(new SecretRow(4)),
      button_presets_(with_name(new QPushButton("Provider Presets"), "pbutton_mi_provider_presets")),
      button_refresh_(with_name(new QPushButton("Refresh"), "pbutton_mi_refresh")),
      button_connect_(with_name(new QPushButton("Connect"), "pbutton_mi_connect")),
      status_poll_(board, SCRIPT, {"GET_STATUS"}, [this](const QString &answer) { show_status(answer); }) {
    auto *boxes = new QVBoxLayout(content_->widget());
    boxes->setContentsMargins(0, 0, 0, 0);
    boxes->addWidget(make_status_box());
    boxes->addWidget(make_configuration_box());
    boxes->addStretch();
    QLabel *notice = make_service_notice("Mobile internet", 7, services.mobileinternet, "label_mi_");
    content_->setVisible(notice->isHidden());
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(notice);
    layout->addWidget(content_);

    connect(button_presets_, &QPushButton::clicked, this, &OXATabSettingsMobileInternet::choose_preset);
    connect(button_refresh_, &QPushButton::clicked, this, &OXATabSettingsMobileInternet::refresh);
    connect(button_connect_, &QPushButton::clicked, this, &OXATabSettingsMobileInternet::connect_board);
}

QWidget *OXATabSettingsMobileInternet::make_status_box() {
    auto *box = with_name(new QGroupBox("Current Network Status"), "gbox_mi_status");
    auto *form = new QFormLayout(box);
    for (size_t i = 0; i < status_.size(); ++i) {
        const auto &[key, label] = STATUS_ROWS[i];
        status_[i] = with_name(new QLabel("-"), QString("label_mi_status_") + key);
        status_[i]->setTextFormat(Qt::PlainText); // the operator's name is untrusted
        status_[i]->setTextInteractionFlags(Qt::TextSelectableByMouse);
        form->addRow(label, status_[i]);
    }
    status_[0]->setText("Collecting status information...");
    return box;
}

QWidget *OXATabSettingsMobileInternet::make_configuration_box() {
    dial_->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9*#]+"), dial_));
    auto *pin_edit = pin_->findChild<QLineEdit *>();
    pin_edit->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), pin_edit));

    auto *configuration = with_name(new QFrame, "frame_mi_configuration");
    auto *form = new QFormLayout(configuration);
    form->setContentsMargins(0, 0, 0, 0);
    form->addRow("Modem:", modem_);
    form->addRow("Dial:", dial_);
    form->addRow("APN:", apn_);
    form->addRow("Username:", username_);
    add_secret_row(form, "Password:", password_, "password");
    add_secret_row(form, "SIM Card PIN:", pin_, "sim_card_pin");
    form->addRow("", new QLabel("Using wrong PIN code three times will block the SIM card."));
    auto *buttons = new QHBoxLayout;
    for (QPushButton *button : {button_presets_, button_refresh_, button_connect_})
        buttons->addWidget(button);
    form->addRow(buttons);

    auto *box = with_name(new QGroupBox("Configuration"), "gbox_mi_configuration");
    box->setLayout(make_lockable(configuration, "mi_", "frame_mi_working"));
    return box;
}

void OXATabSettingsMobileInternet::tab_on_focus() {
    if (content_->isHidden())
        return;
    status_poll_.start();
    refresh();
}

void OXATabSettingsMobileInternet::show_status(const QString &answer) {
    QString error;
    const QJsonObject status = parse(answer, error);
    // Shows the error once, not after every poll.
    if (!error.isEmpty() && is_status_readable_)
        show_error(TITLE, "Error occurred while decoding status data.:\n\n" + error);
    is_status_readable_ = error.isEmpty();
    for (size_t i = 0; is_status_readable_ && i < status_.size(); ++i) {
        const QString text = status[STATUS_ROWS[i].key].toString();
        status_[i]->setText(text.isEmpty() ? "-" : text);
    }
}

void OXATabSettingsMobileInternet::refresh() {
    if (is_working())
        return;
    button_connect_->setEnabled(true); // disabled again if the answer has no modem
    begin_work(button_refresh_, "Refreshing...");
    run(
        SCRIPT, {"REFRESH"}, TITLE, "Error occurred while refreshing.:",
        [this](const QString &answer) {
            end_work();
            QString error;
            const QJsonObject configuration = parse(answer, error);
            if (error.isEmpty())
                show_configuration(configuration);
            else
                show_error(TITLE, "Error occurred while decoding refresh data.:\n\n" + error);
        },
        [this] { end_work(); });
}

void OXATabSettingsMobileInternet::show_configuration(const QJsonObject &configuration) {
    const QString identity = image_is_at_least(1, 10) ? "imei" : "vid_pid";
    const QJsonArray modems = configuration["modem_list"].toArray();
    modem_->clear();
    for (const QJsonValue &modem : modems)
        modem_->addItem(modem["name"].toString(), modem[identity].toString());
    if (modems.isEmpty())
        modem_->addItem("No modem available...");
    modem_->setEnabled(!modems.isEmpty());
    button_connect_->setEnabled(!modems.isEmpty());
    const QString configured = configuration["modem_configured"].toString();
    if (const int index = modem_->findData(configured); !configured.isEmpty() && index >= 0)
        modem_->setCurrentIndex(index);

    dial_->setText(configuration["dial"].toString());
    apn_->setText(configuration["apn"].toString());
    username_->setText(configuration["username"].toString());
    password_->set_secret(configuration["password"].toString());
    pin_->set_secret(configuration["sim_card_pin"].toString());
}

QString OXATabSettingsMobileInternet::find_problem() const {
    if (!modem_->isEnabled() || modem_->count() == 0)
        return "No modem available.";
    if (apn_->text().isEmpty())
        return "APN empty.";
    const std::pair<QString, QString> texts[] = {
        {"APN", apn_->text()}, {"Username", username_->text()}, {"Password", password_->secret()}};
    for (const auto &[name, text] : texts) {
        if (!is_ascii(text))
            return name + " contains non ASCII characters.";
    }
    if (!pin_->secret().isEmpty() && pin_->secret().length() != 4)
        return "SIM card PIN not 4 digits.";
    for (const auto &[name, text] : texts) {
        if (has_control_characters(text))
            return name + " must not contain control characters.";
        if (image_is_at_least(1, 10) && text != text.trimmed()) // older images quote the values
            return name + " must not begin or end with a space.";
    }
    // NetworkManager would refuse others, but only after the board's old connection was deleted.
    if (image_is_at_least(1, 10)) {
        static const QRegularExpression NOT_IN_APN("[^A-Za-z0-9._-]");
        if (apn_->text().contains(NOT_IN_APN))
            return "APN may only contain letters, digits, \"-\", \".\" and \"_\".";
        if (apn_->text().size() > 64)
            return "APN must not be longer than 64 characters.";
    }
    return "";
}

void OXATabSettingsMobileInternet::connect_board() {
    if (is_working())
        return;
    if (const QString problem = find_problem(); !problem.isEmpty())
        return show_error(TITLE, problem);

    const auto get_text = [](const QString &text, const QString &otherwise) {
        return text.isEmpty() ? otherwise : text;
    };
    const QStringList arguments{
        "CONNECT",     modem_->currentData().toString(),    get_text(dial_->text(), DEFAULT_DIAL),
        apn_->text(),  get_text(username_->text(), "none"), get_text(password_->secret(), "none"),
        pin_->secret()};
    begin_work(button_connect_, "Connecting...");
    run_job(
        this, [scripts = board.scripts, arguments] { return scripts.execute(SCRIPT, arguments); },
        [this](const ScriptResult &result) {
            end_work();
            show_result(result);
        },
        [this](const Failure &failure) {
            end_work();
            show_failure(board.session, TITLE,
                         "Error occured while connecting. Could not execute script.: " + failure.text());
        });
}

void OXATabSettingsMobileInternet::show_result(const ScriptResult &result) {
    if (result.exit_code == 0) {
        show_information(TITLE, "Configuration saved and applied successfully.");
        return refresh();
    }
    const QString explanation = explain(result.exit_code);
    show_error(TITLE,
               "Error occurred while connecting." +
                   (explanation.isEmpty() ? ":\n\n" + QString(ScriptError(result.errors, result.exit_code).what())
                                          : ' ' + explanation));
}

void OXATabSettingsMobileInternet::choose_preset() {
    using Dialog = OXATabSettingsMobileInternetProviderPresetDialog;
    auto *dialog = new Dialog(this, get_mobile_providers());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QDialog::accepted, this, [this, dialog] {
        apn_->setText(dialog->get_value(Dialog::USER_ROLE_APN));
        username_->setText(dialog->get_value(Dialog::USER_ROLE_USERNAME));
        password_->set_secret(dialog->get_value(Dialog::USER_ROLE_PASSWORD));
        const QString dial = dialog->get_value(Dialog::USER_ROLE_DIAL);
        dial_->setText(dial.isEmpty() ? DEFAULT_DIAL : dial);
    });
    dialog->open();
}

} // namespace oxa
