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

// The board's clock and time zone, next to those of this computer.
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
        std::function<Command()> make_command; // called right before the command starts
        QString needed_file;                   // must exist on the board; the command doesn't check that
        QString error;                         // message if it fails
    };
    static Step set_oxa_timezone(const QString &zone);
    static Step set_oxa_time();                 // to this computer's time
    void apply(const std::vector<Step> &steps); // runs steps, then reads the times again

    Clock oxa_, local_;
    QComboBox *const zone_oxa_;
    QLineEdit *const zone_local_;
    QPushButton *const button_save_zone_;
    QPushButton *const button_sync_;
    QLabel *const label_reconfigure_;
    QTimer tick_;
    bool focused_ = false;
    std::stop_source reading_;
    qint64 time_oxa_ = 0, time_local_ = 0; // in seconds since 1970, incremented by tick_
    QDateTime fixed_time_oxa_;             // local time when last read; shown if the zone is unknown
    std::optional<QTimeZone> timezone_oxa_;
};

QString format_time_utc_offset(int seconds);     // "UTC+1", "UTC-04:30"
QString convert_from_posix(const QString &zone); // "Etc/GMT-2" is "UTC+2"
const QStringList &get_common_zones();           // time zones that the user can choose
bool is_time_zone(const QString &name);          // checks the syntax; false for rules like "IST-5:30" or "UTC+2"

} // namespace oxa
