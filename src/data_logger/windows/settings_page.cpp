#include "data_logger/windows/settings_page.h"

#include <QDir>
#include <QFileInfo>
#include <QGroupBox>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QStyle>
#include <QVBoxLayout>

#include "data_logger/config.h"
#include "data_logger/event_logger.h"
#include "data_logger/time_format.h"
#include "data_logger/windows/file_names.h"
#include "widgets/controls.h"
#include "widgets/scrolled_content.h"
#include "widgets/secret_row.h"
#include "widgets/utilities.h"

using nlohmann::json;

namespace {

// Time formats in the order of the combo box. An empty one stands for a separator.
struct TimeFormat {
    const char *key, *description;
};
constexpr TimeFormat DATA_TIME_FORMATS[] = {
    {"de", " (DD.MM.YYYY HH:MM:SS)"},
    {"de-msec", " (DD.MM.YYYY HH:MM:SS,000)"},
    {},
    {"us", " (MM/DD/YYYY HH:MM:SS)"},
    {"us-msec", " (MM/DD/YYYY HH:MM:SS.000)"},
    {},
    {"iso", " (ISO 8601)"},
    {"iso-msec", " (ISO 8601 + Milliseconds)"},
    {},
    {"unix", " (Unix)"},
    {"unix-msec", " (Unix + Milliseconds)"},
    {},
    {"strftime", " (strftime)"},
};

const char *const STRFTIME_HELP = "https://en.cppreference.com/w/c/chrono/strftime";

// Selects the item with this key, or the first one if there is none.
void select(QComboBox *combo, const json &key) {
    combo->setCurrentIndex(std::max(0, combo->findData(QString::fromStdString(key))));
}

std::string selected(const QComboBox *combo) {
    return combo->currentData().toString().toStdString();
}

} // namespace

LoggerSettingsPage::LoggerSettingsPage(const std::vector<HostInfo> &host_infos) : content_(add_scrolled_content(this)) {
    auto *layout = new QVBoxLayout(content_);
    layout->addWidget(make_host_group(host_infos));
    layout->addWidget(make_data_group());
    layout->addWidget(make_debug_group());
    layout->addStretch();
}

QSize LoggerSettingsPage::minimumSizeHint() const {
    const int scroll_bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent, nullptr, this);
    return {content_->minimumSizeHint().width() + scroll_bar, QWidget::minimumSizeHint().height()};
}

QWidget *LoggerSettingsPage::make_host_group(const std::vector<HostInfo> &host_infos) {
    auto *group = new QGroupBox("General");
    combo_host_ = add_row(group, "Host:", new QComboBox);
    spin_port_ = add_row(group, "Port:", new QSpinBox);
    spin_port_->setRange(1, 65535);
    spin_port_->setValue(DEFAULT_PORT);
    check_authentication_ = named(new QCheckBox("Use Authentication"), "Authentication");
    QFormLayout *form = form_layout(group);
    form->addRow("", check_authentication_);
    secret_ = add_row(group, "Secret:", new SecretRow(64));
    show_row(secret_, false);
    connect(check_authentication_, &QCheckBox::toggled, this, [this](bool use) { show_row(secret_, use); });

    combo_host_->setEditable(true);
    combo_host_->setCompleter(nullptr); // it could complete "10.0.0.1" to another host
    combo_host_->setInsertPolicy(QComboBox::InsertAtTop);
    connect(combo_host_, &QComboBox::editTextChanged, this, [this](const QString &text) {
        if (text == text.trimmed())
            return;
        // Otherwise, the combo box wouldn't find a known host that was pasted with a blank.
        QLineEdit *field = combo_host_->lineEdit();
        const int behind_cursor = text.size() - field->cursorPosition();
        field->setText(text.trimmed());
        field->setCursorPosition(field->text().size() - behind_cursor);
    });
    for (const HostInfo &info : host_infos)
        combo_host_->addItem(info.host, QVariantList{info.port, info.use_authentication, info.secret});
    connect(combo_host_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [this](int index) { select_host(index); });
    select_host(combo_host_->currentIndex());
    return group;
}

void LoggerSettingsPage::select_host(int index) {
    if (last_host_.isValid())
        combo_host_->setItemData(
            last_host_.row(), QVariantList{spin_port_->value(), check_authentication_->isChecked(), secret_->secret()});
    last_host_ = combo_host_->model()->index(index, 0);
    const QVariantList host = combo_host_->itemData(index).toList();
    if (host.isEmpty())
        return; // a newly typed host starts with the current settings
    spin_port_->setValue(host[0].toInt());
    check_authentication_->setChecked(host[1].toBool());
    secret_->set_secret(host[2].toString());
}

QWidget *LoggerSettingsPage::make_data_group() {
    auto *group = new QGroupBox("Data");
    combo_data_time_format_ = new QComboBox;
    combo_data_time_format_->setObjectName("combo_data_time_format");
    combo_data_time_format_->setMaxVisibleItems(15);
    for (const auto &[key, description] : DATA_TIME_FORMATS) {
        if (!key)
            combo_data_time_format_->insertSeparator(combo_data_time_format_->count());
        else
            combo_data_time_format_->addItem(QString::fromStdString(format_time(example_time_, key)) + description,
                                             key);
    }
    add_row(group, "Time Format:", combo_data_time_format_);

    edit_strftime_ = new QLineEdit(DEFAULT_STRFTIME_PATTERN);
    edit_strftime_->setObjectName("edit_data_time_format_strftime");
    edit_strftime_->setAccessibleName("strftime Format");
    auto *help = new QLabel(
        QString("See the <a href=\"%1\">strftime documentation</a> for the format syntax.").arg(STRFTIME_HELP));
    help->setObjectName("label_data_time_format_strftime_help");
    help->setOpenExternalLinks(true);
    QFormLayout *form = form_layout(group);
    form->addRow("", edit_strftime_);
    form->addRow("", help);
    connect(edit_strftime_, &QLineEdit::textChanged, this, [this] { show_example(); });
    const auto show_pattern = [this, help] {
        const bool use_pattern = selected(combo_data_time_format_) == "strftime";
        show_row(edit_strftime_, use_pattern);
        show_row(help, use_pattern);
    };
    connect(combo_data_time_format_, qOverload<int>(&QComboBox::currentIndexChanged), this, show_pattern);
    show_example();
    show_pattern();

    csv_ = add_file_fields(form, "Write to CSV File", "CSV File:", "logger_data_%1.csv", "Choose CSV File",
                           "CSV Files (*.csv)", ".csv");
    return group;
}

void LoggerSettingsPage::show_example() {
    const QString example =
        QString::fromStdString(format_time(example_time_, "strftime", edit_strftime_->text().toStdString()));
    combo_data_time_format_->setItemText(combo_data_time_format_->findData("strftime"),
                                         (example.isEmpty() ? "<empty>" : example) + " (strftime)");
}

QWidget *LoggerSettingsPage::make_debug_group() {
    auto *group = new QGroupBox("Debug");
    combo_debug_time_format_ = new QComboBox;
    combo_debug_time_format_->setObjectName("combo_debug_time_format");
    for (const char *key : {"de", "us", "iso", "unix"}) {
        const int index = combo_data_time_format_->findData(key);
        combo_debug_time_format_->addItem(combo_data_time_format_->itemText(index), key);
    }
    add_row(group, "Time Format:", combo_debug_time_format_);

    QFormLayout *form = form_layout(group);
    log_ = add_file_fields(form, "Write to Log File", "Log File:", "logger_debug_%1.log", "Choose Log File",
                           "Log Files (*.log)", ".log");
    combo_log_level_ = add_row(group, "Log Level:", new QComboBox);
    for (const char *level : {"Debug", "Info", "Warning", "Error", "Critical"})
        combo_log_level_->addItem(level, QString(level).toLower());
    show_row(combo_log_level_, false);
    connect(log_.check, &QCheckBox::toggled, this, [this](bool write) { show_row(combo_log_level_, write); });
    return group;
}

LoggerSettingsPage::FileFields LoggerSettingsPage::add_file_fields(QFormLayout *form, const QString &switch_text,
                                                                   const QString &label, const QString &file_name,
                                                                   const QString &title, const QString &filter,
                                                                   const QString &extension) {
    const auto seconds = std::chrono::system_clock::to_time_t(example_time_);
    auto *check = named(new QCheckBox(switch_text));
    auto *row = new QWidget;
    auto *edit = named(new QLineEdit(QDir::toNativeSeparators(QDir::home().filePath(file_name.arg(seconds)))),
                       label.chopped(1) + " Name");
    edit->setAccessibleName(label.chopped(1));
    auto *browse = named(new QPushButton("Browse"), "Browse " + label);
    browse->setAutoDefault(false); // otherwise Enter in any field would press it
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(edit);
    layout->addWidget(browse);
    form->addRow("", check);
    form->addRow(label, row);
    show_row(row, false);
    connect(check, &QCheckBox::toggled, this, [row](bool write) { show_row(row, write); });
    connect(browse, &QPushButton::clicked, this, [edit = QPointer<QLineEdit>(edit), title, filter, extension] {
        const QString present = edit->text();
        const QString directory = present.isEmpty() ? QDir::homePath() : QFileInfo(present).absolutePath();
        const QString chosen = get_save_file_name(edit->window(), title, directory, filter);
        if (edit && !chosen.isEmpty())
            edit->setText(with_extension(chosen, extension));
    });
    return {check, edit};
}

LoggerSettingsPage::Host LoggerSettingsPage::host() const {
    return {combo_host_->currentText(), spin_port_->value(),
            check_authentication_->isChecked() ? secret_->secret() : QString()};
}

json LoggerSettingsPage::hosts() const {
    const Host host = this->host();
    const json secret = check_authentication_->isChecked() ? json(host.secret.toStdString()) : json();
    return {{"default", {{"name", host.name.toStdString()}, {"port", host.port}, {"secret", secret}}}};
}

json LoggerSettingsPage::data() const {
    return {{"time_format", selected(combo_data_time_format_)},
            {"time_format_strftime", edit_strftime_->text().toStdString()},
            {"csv", {{"enabled", csv_.check->isChecked()}, {"file_name", csv_.edit_file_name->text().toStdString()}}}};
}

json LoggerSettingsPage::debug() const {
    return {{"time_format", selected(combo_debug_time_format_)},
            {"log",
             {{"enabled", log_.check->isChecked()},
              {"file_name", log_.edit_file_name->text().toStdString()},
              {"level", selected(combo_log_level_)}}}};
}

void LoggerSettingsPage::set_config(const json &config) {
    EventLogger::debug("Updating setup tab from config");
    const json &host = config.at("hosts").at("default");
    const QString name = QString::fromStdString(host.at("name")).trimmed();
    const json secret = host.value("secret", json());
    if (combo_host_->findText(name) < 0)
        combo_host_->insertItem(0, name);
    combo_host_->setCurrentIndex(combo_host_->findText(name));
    spin_port_->setValue(host.at("port"));
    check_authentication_->setChecked(!secret.is_null());
    secret_->set_secret(secret.is_null() ? QString() : QString::fromStdString(secret));

    const json &data = config.at("data");
    select(combo_data_time_format_, data.at("time_format"));
    edit_strftime_->setText(QString::fromStdString(data.value("time_format_strftime", DEFAULT_STRFTIME_PATTERN)));
    csv_.check->setChecked(data.at("csv").at("enabled"));
    csv_.edit_file_name->setText(QString::fromStdString(data.at("csv").at("file_name")));

    const json &debug = config.at("debug");
    select(combo_debug_time_format_, debug.at("time_format"));
    log_.check->setChecked(debug.at("log").at("enabled"));
    log_.edit_file_name->setText(QString::fromStdString(debug.at("log").at("file_name")));
    select(combo_log_level_, debug.at("log").at("level"));
}
