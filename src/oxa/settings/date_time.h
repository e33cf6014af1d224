#pragma once

#include <QDateTime>
#include <QTimeZone>

#include "oxa/settings/settings_page.h"

class QComboBox;
class QDateEdit;
class QFormLayout;
class QLineEdit;
class QPushButton;
class QTimeEdit;

namespace oxa {

// The board's clock and time zone beside those of this computer.
class OXATabSettingsDateTime final : public SettingsPage {
    Q_OBJECT

public:
    OXATabSettingsDateTime(const BoardContext &board, const ServiceState &services);

    void tab_on_focus() override;
    void tab_off_focus() override;

private:
    struct Clock {
        QDateEdit *date;
        QTimeEdit *time;
        void show(const QDateTime &now) const;
    };
    static Clock add_clock(QFormLayout *form, const QString &name);

    void time_start();
    void show_times(const QString &answer);
    void time_update_gui();
    void time_sync_clicked();
    struct Step {
        std::function<Command()> make_command; // when it is started
        QString needed_file;                   // the command doesn't care whether the board has it
        QString error;                         // what is said if it fails
    };
    static Step set_oxa_timezone(const QString &zone);
    static Step set_oxa_time();                 // to that of this computer
    void apply(const std::vector<Step> &steps); // and reads the times again

    Clock oxa_, local_;
    QComboBox *const zone_oxa_;
    QLineEdit *const zone_local_;
    QPushButton *const button_save_zone_;
    QPushButton *const button_sync_;
    QLabel *const label_reconfigure_;
    QTimer tick_;
    bool focused_ = false;
    std::stop_source reading_;
    qint64 time_oxa_ = 0, time_local_ = 0; // in seconds since 1970, going on with each tick
    QDateTime fixed_time_oxa_;             // as it was read, where the zone is unknown
    std::optional<QTimeZone> timezone_oxa_;
};

QString format_time_utc_offset(int seconds);     // "UTC+1", "UTC-04:30"
QString convert_from_posix(const QString &zone); // "Etc/GMT-2" is "UTC+2"
const QStringList &get_common_zones();           // those of the time zone database that are offered
bool is_time_zone(const QString &name);          // by its form; no rule, such as "IST-5:30" or "UTC+2"

} // namespace oxa
