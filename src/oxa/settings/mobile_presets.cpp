#include "oxa/settings/mobile_presets.h"

#include <map>

#include <QComboBox>
#include <QFile>
#include <QFormLayout>
#include <QFrame>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLabel>
#include <QPushButton>
#include <QSignalBlocker>
#include <QVBoxLayout>

#include "widgets/utilities.h"

namespace oxa {

static const QString NONE = "-";

// Returns an array in any case. The database only has one if an element occurs more than once.
static const QJsonArray get_all(const QJsonValue &value) {
    if (value.isArray())
        return value.toArray();
    return value.isUndefined() || value.isNull() ? QJsonArray() : QJsonArray({value});
}

// Returns the original name. It comes first, followed by translations.
static QString get_name(const QJsonValue &names) {
    return get_all(names).at(0).toString();
}

static QJsonArray get_access_points(const QJsonValue &provider) {
    QJsonArray points;
    for (const QJsonValue &point : get_all(provider["gsm"]["apn"])) {
        if (point["usage"]["@type"] == "internet")
            points += point;
    }
    return points;
}

const MobileProviders &get_mobile_providers() {
    static const MobileProviders PROVIDERS = [] {
        QFile file(":/oxa/mobile_providers.json");
        file.open(QFile::ReadOnly);
        const QJsonObject tables = QJsonDocument::fromJson(file.readAll()).object();
        return MobileProviders{tables["dict_provider"].toObject(), tables["dict_country"].toObject()};
    }();
    return PROVIDERS;
}

OXATabSettingsMobileInternetProviderPresetDialog::OXATabSettingsMobileInternetProviderPresetDialog(
    QWidget *parent, const MobileProviders &providers)
    : QDialog(parent), providers_(providers), country_(new QComboBox), provider_(new QComboBox), plan_(new QComboBox) {
    setWindowTitle("Select Provider Preset");
    auto *choice = new QFormLayout, *preview = new QFormLayout;
    const std::tuple<QComboBox *, const char *, const char *> boxes[] = {
        {country_, "cbox_mi_presets_country", "Country:"},
        {provider_, "cbox_mi_presets_provider", "Provider:"},
        {plan_, "cbox_mi_presets_plan", "Plan:"}};
    for (const auto &[box, name, label] : boxes) {
        box->setObjectName(name);
        box->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        box->setMinimumContentsLength(35); // keeps the dialog's width constant
        choice->addRow(label, box);
    }
    const std::pair<const char *, const char *> values[] = {{"label_mi_preview_apn", "APN:"},
                                                            {"label_mi_preview_username", "Username:"},
                                                            {"label_mi_preview_password", "Password:"},
                                                            {"label_mi_preview_dial", "Dial:"}};
    for (size_t i = 0; i < preview_.size(); ++i) {
        preview_[i] = new QLabel(NONE);
        preview_[i]->setObjectName(values[i].first);
        preview_[i]->setTextFormat(Qt::PlainText);
        preview->addRow(values[i].second, preview_[i]);
    }
    auto *select = new QPushButton("Select"), *close = new QPushButton("Close");
    select->setObjectName("pbutton_mi_presets_select");
    select->setDefault(true);
    close->setObjectName("pbutton_mi_presets_close");
    connect(select, &QPushButton::clicked, this, &QDialog::accept);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);

    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(select);
    buttons->addWidget(close);
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(choice);
    layout->addWidget(make_line());
    layout->addLayout(preview);
    layout->addStretch();
    layout->addLayout(buttons);

    if (providers.dict_provider.isEmpty() || providers.dict_country.isEmpty()) {
        for (QWidget *widget : std::initializer_list<QWidget *>{country_, provider_, plan_, select})
            widget->setEnabled(false);
        return;
    }
    std::multimap<QString, QString> codes; // of countries, sorted by their names
    for (const QJsonValue &country : get_all(providers.dict_provider["country"])) {
        const QString code = country["@code"].toString();
        if (!country["provider"].isUndefined())
            codes.emplace(providers.dict_country[code].toString(), code);
    }
    for (const auto &[name, code] : codes)
        country_->addItem(name, code);
    const auto changed = qOverload<int>(&QComboBox::currentIndexChanged);
    connect(country_, changed, this, [this] { show_providers(); });
    connect(provider_, changed, this, [this] { show_plans(); });
    connect(plan_, changed, this, [this] { show_preview(); });
    show_providers();
}

QJsonArray OXATabSettingsMobileInternetProviderPresetDialog::get_providers() const {
    for (const QJsonValue &country : get_all(providers_.dict_provider["country"])) {
        if (country["@code"] == country_->currentData().toString())
            return get_all(country["provider"]);
    }
    return {};
}

void OXATabSettingsMobileInternetProviderPresetDialog::show_providers() {
    QStringList names;
    for (const QJsonValue &provider : get_providers()) {
        if (!get_access_points(provider).isEmpty())
            names += get_name(provider["name"]);
    }
    names.sort();
    {
        const QSignalBlocker blocker(provider_);
        provider_->clear();
        provider_->addItems(names);
    }
    show_plans();
}

void OXATabSettingsMobileInternetProviderPresetDialog::show_plans() {
    {
        const QSignalBlocker blocker(plan_);
        plan_->clear();
        for (const QJsonValue &provider : get_providers()) {
            if (get_name(provider["name"]) != provider_->currentText())
                continue;
            for (const QJsonValue &point : get_access_points(provider)) {
                if (point["@value"].isUndefined())
                    continue;
                const int row = plan_->count();
                plan_->addItem(point["name"].isUndefined() ? "Default" : get_name(point["name"]));
                plan_->setItemData(row, point["@value"].toString(), USER_ROLE_APN);
                plan_->setItemData(row, point["username"].toString(point["username"].isUndefined() ? "none" : ""),
                                   USER_ROLE_USERNAME);
                plan_->setItemData(row, point["password"].toString(point["password"].isUndefined() ? "none" : ""),
                                   USER_ROLE_PASSWORD);
                plan_->setItemData(row, point["dial"].toString(), USER_ROLE_DIAL);
            }
        }
    }
    show_preview();
}

void OXATabSettingsMobileInternetProviderPresetDialog::show_preview() {
    for (size_t i = 0; i < preview_.size(); ++i) {
        const QString value = plan_->currentData(USER_ROLE_APN + int(i)).toString();
        preview_[i]->setText(value.isEmpty() ? NONE : value);
    }
}

QString OXATabSettingsMobileInternetProviderPresetDialog::get_value(Value value) const {
    const QString text = preview_[size_t(value - USER_ROLE_APN)]->text();
    return text == NONE ? "" : text;
}

} // namespace oxa
