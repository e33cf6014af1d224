#pragma once

#include <optional>
#include <vector>

#include <QString>
#include <nlohmann/json.hpp>

// What the server monitoring watches, and how its rules reach Nagios.
namespace oxa {

// One value of a Quorblet that can be watched.
struct MonitoredKind {
    const char *name, *id, *unit;
    const char *uids; // key of the list of those that have it
    int minimum = 0, maximum = 0;

    bool has_channels() const { return minimum == maximum; } // in place of a range
};
const std::vector<MonitoredKind> &get_monitored_kinds(); // sorted by name

struct MonitoredHost {
    QString name;
    int port = 4223;
    QString secret; // empty: its daemon asks for none
};

// Outside of a range a value raises an alarm. Of a Quorblet with channels both numbers are the same mask.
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

// What the board has stored.
struct Monitoring {
    std::vector<MonitoringRule> rules;
    std::optional<MonitoringMail> mail; // if a rule sends any
    std::vector<MonitoredHost> hosts;
};

extern const QString ENTER_SERVICE_NAME, ENTER_UID; // they ask for a text, and are none

// Why it can't be saved, as the user is told; empty if it can.
QString find_problem(const std::vector<MonitoringRule> &rules, const std::optional<MonitoringMail> &mail);
QString find_problem(const MonitoringMail &mail);
QString find_problem(const MonitoredHost &host, bool with_authentication);

// What the board's script takes and gives. read_monitoring throws if it can't be read.
nlohmann::json to_json(const std::vector<MonitoringRule> &rules, const std::optional<MonitoringMail> &mail);
nlohmann::json to_test_json(const MonitoringMail &mail);
Monitoring read_monitoring(const QString &text);

} // namespace oxa
