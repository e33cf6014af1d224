#pragma once

#include <array>

#include <QDialog>
#include <QJsonObject>

class QComboBox;
class QLabel;

namespace oxa {

// The open database of mobile providers, converted by the build (mobile_providers.py).
struct MobileProviders {
    QJsonObject dict_provider;
    QJsonObject dict_country; // names of the countries by their codes
};

const MobileProviders &get_mobile_providers();

// Lets the user choose a mobile provider's access point for the internet. The preview shows its values.
class OXATabSettingsMobileInternetProviderPresetDialog final : public QDialog {
    Q_OBJECT

public:
    OXATabSettingsMobileInternetProviderPresetDialog(QWidget *parent, const MobileProviders &providers);

    // Item data roles of a plan, in the order of the preview.
    enum Value { USER_ROLE_APN = Qt::UserRole, USER_ROLE_USERNAME, USER_ROLE_PASSWORD, USER_ROLE_DIAL };
    QString get_value(Value value) const; // empty if the preset has none

private:
    void show_providers();
    void show_plans();
    void show_preview();
    QJsonArray get_providers() const; // of the selected country

    const MobileProviders providers_;
    QComboBox *const country_, *const provider_, *const plan_;
    std::array<QLabel *, 4> preview_;
};

} // namespace oxa
