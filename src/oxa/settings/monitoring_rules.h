#pragma once

#include <optional>
#include <vector>

#include <QString>
#include <nlohmann/json.hpp>

// The rules of the server monitoring, and their conversion from and to the JSON of the board's script.
namespace oxa {

// A value of a Quorblet that can be monitored.
struct MonitoredKind {
    const char *name, *id, *unit;
    const char *uids; // key of the list with the UIDs of such Quorblets
    int minimum = 0, maximum = 0;

    bool has_channels() const { return minimum == maximum; } // instead of a range
};
const std::vector<MonitoredKind> &get_monitored_kinds(); // sorted by name

struct MonitoredHost {
    QString name;
    int port = 4223;
    QString secret; // empty if its daemon needs no authentication
};

// A value outside of this range raises an alarm. For a Quorblet with channels, both numbers are the same mask.
struct MonitoredLimits {
    int low, high;
};

enum class MailAbout { nothing, critical, critical_and_warning };

struct MonitoringRule {
    QString name;
    MonitoredHost host;
    const MonitoredKind *kind;
    QString uid;
    MonitoredLimits warning, critical;
    MailAbout mail_about = MailAbout::nothing;
};

struct MonitoringMail {
    QString from, to, server;
    int port = 25;
    QString username, password;
    bool tls = true;
};

// The configuration stored on the board.
struct Monitoring {
    std::vector<MonitoringRule> rules;
    std::optional<MonitoringMail> mail; // nullopt if no rule sends mails
    std::vector<MonitoredHost> hosts;
};

extern const QString ENTER_SERVICE_NAME, ENTER_UID; // placeholders, which aren't valid values

// Return an error message, or an empty text if the arguments are valid.
QString find_problem(const std::vector<MonitoringRule> &rules, const std::optional<MonitoringMail> &mail);
QString find_problem(const MonitoringMail &mail);
QString find_problem(const MonitoredHost &host, bool with_authentication);

// Convert to and from the JSON of the script settings_server_monitoring. read_monitoring() throws if text is invalid.
nlohmann::json to_json(const std::vector<MonitoringRule> &rules, const std::optional<MonitoringMail> &mail);
nlohmann::json to_test_json(const MonitoringMail &mail);
Monitoring read_monitoring(const QString &text);

} // namespace oxa
