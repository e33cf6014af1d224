#include "oxa/settings/monitoring_rules.h"

#include <algorithm>
#include <stdexcept>

#include <QRegularExpression>
#include <QStringList>

#include "bindings/uid.h"
#include "core/characters.h"

namespace oxa {

using nlohmann::json;

const QString ENTER_SERVICE_NAME = "<Enter Service Name>", ENTER_UID = "<Enter UID>";

const std::vector<MonitoredKind> &get_monitored_kinds() {
    static const std::vector<MonitoredKind> KINDS = {
        {"Ambient Light", "ambient_light", "Lux", "ambient_light", 0, 1300},
        {"Humidity", "humidity", "%RH", "humidity", 0, 100},
        {"Humidity (Temperature)", "humidity_temp", "°C", "humidity_temp", -20, 85},
        {"IO4", "io4", "", "io4"},
        {"Industrial Digital In 4", "idi4", "", "idi4"},
        {"PTC (2-wire)", "ptc_2_wire", "°C", "ptc", 0, 100},
        {"PTC (3-wire)", "ptc_3_wire", "°C", "ptc", 0, 100},
        {"PTC (4-wire)", "ptc_4_wire", "°C", "ptc", 0, 100},
        {"Temperature", "temperature", "°C", "temperature", 0, 100},
    };
    return KINDS;
}

namespace {

// The options of a Nagios service for each MailAbout.
struct Notifications {
    MailAbout about;
    const char *options, *enabled, *contacts;
};
const Notifications NOTIFICATIONS[] = {
    {MailAbout::nothing, "c,r", "0", "admins"},
    {MailAbout::critical, "c,r", "1", "quenlo-contact-group"},
    {MailAbout::critical_and_warning, "w,c,r", "1", "quenlo-contact-group"},
};

bool is_printable_ascii(const QString &text) {
    return is_ascii(text) && !has_control_characters(text);
}

// Quotes text as a single word for a shell, and for Nagios, which parses command lines like one.
QString quote(const QString &text) {
    static const QRegularExpression SPECIAL("[^A-Za-z0-9@_%+=:,./-]");
    return !text.isEmpty() && !text.contains(SPECIAL) ? text : '\'' + QString(text).replace('\'', "'\"'\"'") + '\'';
}

QString get_check_command(const MonitoringRule &rule) {
    QStringList words = {"/usr/local/bin/check_quenlo.py", "-H", quote(rule.host.name), "-P",
                         QString::number(rule.host.port)};
    if (!rule.host.secret.isEmpty())
        words << "-S" << quote(rule.host.secret);
    words << "-b" << rule.kind->id << "-u" << rule.uid;
    words << "-w" << QString::number(rule.warning.high) << "-c" << QString::number(rule.critical.high);
    words << "-w2" << QString::number(rule.warning.low) << "-c2" << QString::number(rule.critical.low);
    return words.join(' ');
}

QString find_name_problem(const QString &name) {
    static const QRegularExpression ILLEGAL(R"([`~!$%^&*|'"<>?,()=;\x00-\x1f\x7f])");
    if (name.isEmpty() || name.contains(ENTER_SERVICE_NAME))
        return "Service name empty";
    return name.contains(ILLEGAL) ? "Service name contains illegal Nagios character" : "";
}

QString find_uid_problem(const QString &uid) {
    if (uid.isEmpty() || uid.contains(ENTER_UID))
        return "UID empty";
    if (!is_printable_ascii(uid))
        return "Non ASCII character";
    const auto is_digit = [](QChar character) { return BASE58.find(character.toLatin1()) != BASE58.npos; };
    return std::ranges::all_of(uid, is_digit) ? "" : "Invalid UID";
}

// Returns an empty text for null.
QString get_text(const json &object, const char *key) {
    const json &value = object.at(key);
    return value.is_null() ? QString() : QString::fromStdString(value);
}

const MonitoredKind &get_kind(const QString &id) {
    const auto kind =
        std::ranges::find_if(get_monitored_kinds(), [&](const MonitoredKind &known) { return id == known.id; });
    if (kind == get_monitored_kinds().end())
        throw std::runtime_error("Unknown kind of Quorblet");
    return *kind;
}

} // namespace

QString find_problem(const std::vector<MonitoringRule> &rules, const std::optional<MonitoringMail> &mail) {
    const auto tell = [](size_t row, int column, const QString &problem) {
        return QString("Rule-%1, Field-%2: ").arg(row).arg(column) + problem;
    };
    for (size_t row = 0; row < rules.size(); ++row) {
        const QString &name = rules[row].name;
        if (const QString problem = find_name_problem(name); !problem.isEmpty())
            return tell(row, 0, problem);
        if (std::find_if(rules.begin(), rules.begin() + long(row),
                         [&](const MonitoringRule &other) { return other.name == name; }) != rules.begin() + long(row))
            return tell(row, 0, "Duplicated service name");
        if (!is_printable_ascii(name))
            return tell(row, 0, "Non ASCII character");
        if (const QString problem = mail ? find_problem(*mail) : ""; !problem.isEmpty())
            return problem;
        if (const QString problem = find_uid_problem(rules[row].uid); !problem.isEmpty())
            return tell(row, 3, problem);
    }
    return {};
}

QString find_problem(const MonitoringMail &mail) {
    enum Form { any, without_spaces, address };
    const struct {
        const char *name;
        const QString &text;
        Form form;
    } FIELDS[] = {{"Email from address", mail.from, address},
                  {"Email to address", mail.to, address},
                  {"SMTP server", mail.server, without_spaces},
                  {"SMTP username", mail.username, without_spaces},
                  {"SMTP password", mail.password, any}};
    for (const auto &[name, text, form] : FIELDS) {
        if (text.isEmpty())
            return QString(name) + " empty";
        if (!is_printable_ascii(text))
            return QString(name) + " contains non ASCII character";
        if (form != any && text.contains(' '))
            return QString(name) + " contains whitespace";
        if (const int at = text.indexOf('@', 1); form == address && (at < 0 || at > text.size() - 2))
            return QString(name) + " is malformed";
    }
    return {};
}

QString find_problem(const MonitoredHost &host, bool with_authentication) {
    if (host.name.isEmpty())
        return "Host name is empty.";
    if (!is_printable_ascii(host.name))
        return "Host name contains non ASCII characters.";
    return with_authentication && host.secret.isEmpty() ? "No secrets specified." : "";
}

json to_json(const std::vector<MonitoringRule> &rules, const std::optional<MonitoringMail> &mail) {
    json result = {{"rules", json::array()}, {"email", nullptr}};
    for (const MonitoringRule &rule : rules) {
        const Notifications &notifications =
            *std::ranges::find(NOTIFICATIONS, mail ? rule.mail_about : MailAbout::nothing, &Notifications::about);
        result["rules"].push_back({{"service_description", rule.name.toStdString()},
                                   {"command_line", get_check_command(rule).toStdString()},
                                   {"check_command", "quenlo-command-" + std::to_string(result["rules"].size())},
                                   {"notification_options", notifications.options},
                                   {"notifications_enabled", notifications.enabled},
                                   {"contact_groups", notifications.contacts}});
    }
    if (mail)
        result["email"] = {{"from", mail->from.toStdString()},         {"to", mail->to.toStdString()},
                           {"server", mail->server.toStdString()},     {"port", std::to_string(mail->port)},
                           {"username", mail->username.toStdString()}, {"password", mail->password.toStdString()},
                           {"tls", mail->tls ? "yes" : "no"}};
    return result;
}

json to_test_json(const MonitoringMail &mail) {
    const json settings = to_json({}, mail)["email"];
    json result;
    for (const auto &[key, value] : settings.items())
        result["test_email_" + key] = value;
    return result;
}

Monitoring read_monitoring(const QString &text) {
    const json stored = json::parse(text.toStdString());
    Monitoring result;
    for (const auto &[name, host] : stored.at("hosts").items())
        result.hosts.push_back(
            {QString::fromStdString(name), get_text(host, "port").toInt(), get_text(host, "secret")});

    for (const json &rule : stored.at("rules")) { // null if there are none
        const auto get_limits = [&](const char *low, const char *high) {
            return MonitoredLimits{get_text(rule, low).toInt(), get_text(rule, high).toInt()};
        };
        MailAbout about = MailAbout::nothing;
        for (const Notifications &notifications : NOTIFICATIONS) {
            if (get_text(rule, "email_notification_enabled") == notifications.enabled &&
                get_text(rule, "email_notifications") == notifications.options)
                about = notifications.about;
        }
        const QString host_name = get_text(rule, "host");
        const auto host = std::ranges::find(result.hosts, host_name, &MonitoredHost::name);
        if (host == result.hosts.end())
            throw std::runtime_error("A rule has an unknown host");
        result.rules.push_back({get_text(rule, "name"), *host, &get_kind(get_text(rule, "quorblet")),
                                get_text(rule, "uid"), get_limits("warning_low", "warning_high"),
                                get_limits("critical_low", "critical_high"), about});
        if (get_text(rule, "email_notification_enabled") == "1") {
            const json &mail = stored.at("email");
            result.mail = {get_text(mail, "from"),         get_text(mail, "to"),       get_text(mail, "server"),
                           get_text(mail, "port").toInt(), get_text(mail, "username"), get_text(mail, "password"),
                           get_text(mail, "tls") == "yes"};
        }
    }
    return result;
}

} // namespace oxa
