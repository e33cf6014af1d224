#include "tests/oxa/settings_fixture.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

#include "oxa/board/process.h"
#include "oxa/board/script_runner.h"
#include "oxa/settings/monitoring_rules.h"
#include "tests/oxa/board/board_client.h"
#include "widgets/span_slider.h"

using namespace oxa;

namespace {

const QString SCRIPT = "settings_server_monitoring";
const std::string OBJECT_FILE = "/usr/local/nagios/etc/objects/quenlo.cfg";

const MonitoredKind *get_kind(const std::string &id) {
    for (const MonitoredKind &kind : get_monitored_kinds()) {
        if (kind.id == id)
            return &kind;
    }
    return nullptr;
}

std::string replace_all(std::string text, const std::string &from, const std::string &to) {
    for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}

struct MonitoringScript : testing::Test, BoardClient {
    // Runs commands in a shell and returns the lines that it prints.
    QStringList run_shell(const std::string &commands) {
        board.write_file("/tmp/commands", "(\n" + commands + "\n) >/tmp/output 2>&1 </dev/null");
        const auto nothing = oxa::File::create(session, "/tmp/nothing", 0600);
        Process::start(session, {"/bin/sh", {"/tmp/commands"}}, ROOT, {nothing, nothing, nothing}).wait_or_kill();
        return QString::fromStdString(board.read_file("/tmp/output")).trimmed().split('\n');
    }

    // Returns the commands of the object file, as Nagios passes them to a shell.
    std::vector<std::string> commands() {
        std::vector<std::string> commands;
        std::istringstream text(board.read_file(OBJECT_FILE));
        for (std::string line; std::getline(text, line);) {
            if (const size_t at = line.find("command_line "); at != line.npos)
                commands.push_back(replace_all(line.substr(at + 13, line.find(';') - at - 13), "$$", "$"));
        }
        return commands;
    }

    QString apply(const std::vector<MonitoringRule> &rules, const std::optional<MonitoringMail> &mail = {}) {
        return scripts.execute(SCRIPT, {"APPLY", QString::fromStdString(to_json(rules, mail).dump())}).errors;
    }

    const ScriptRunner scripts{session};
};

} // namespace

// Each text is both the name and the secret of a host. Nagios 4.4 was seen to read these definitions the same way.
TEST_F(MonitoringScript, EscapesTextsForNagiosAndReadsThemBack) {
    const QString TEXTS[] = {"-S",  "--help",   "a b", "it's; halt", R"(a\;b\)", "$USER1$", "$$", "$(halt)",
                             "`x`", R"(\"'\')", "#",   "{}",         "é°",       "!a!%s&|", "'"};
    std::vector<MonitoringRule> rules;
    json hosts;
    for (const QString &text : TEXTS) {
        hosts[text.toStdString()] = {
            {"secret", text.toStdString()},
            {"quorblets", {{"tmp", {{"identifier", 216}, {"get_temperature", 2000 + int(rules.size())}}}}}};
        rules.push_back({QString("Rule [%1]; {x} \\").arg(rules.size()),
                         {text, 4223, text},
                         get_kind("temperature"),
                         "tmp",
                         {15, 25},
                         {-10, 100},
                         MailAbout(rules.size() % 3)});
    }
    board.write_file("/etc/quorblets", hosts.dump());
    const MonitoringMail mail{"a;$b@c", "o'b@$$", "smtp$", 587, "-u'$;x", R"(p $w;'"\;`x` $$)", false};
    EXPECT_EQ(apply(rules, mail), "");

    const Monitoring stored = read_monitoring(scripts.run(SCRIPT, {"GET"}));
    EXPECT_EQ(to_json(stored.rules, stored.mail), to_json(rules, mail));

    const std::vector<std::string> commands = this->commands();
    ASSERT_EQ(commands.size(), rules.size() + 2);
    std::string all;
    for (size_t i = 0; i < rules.size(); ++i)
        all += commands[i] + " &\nwait $!\n";
    QStringList expected;
    for (size_t i = 0; i < rules.size(); ++i)
        expected +=
            QString("OK - %1 °C").arg(i % 10 ? QString::number(20 + double(i) / 100) : QString("20.%1").arg(i / 10));
    EXPECT_EQ(run_shell(all), expected);

    run_shell(commands[rules.size()]);
    const QStringList sent = QString::fromStdString(board.read_file("/var/log/mails")).split('\n');
    EXPECT_EQ(sent.mid(0, 4), (QStringList{"-f", mail.from, "-t", mail.to}));
    EXPECT_EQ(sent.mid(6, 6),
              (QStringList{"-s", "smtp$:587", "-o", "username=" + mail.username, "-o", "password=" + mail.password}));
}

TEST_F(MonitoringScript, ReadsFilesOfOtherViewers) {
    for (const char *secret : {"a;b", R"(a\;b)"}) {
        board.write_file(OBJECT_FILE, "# Edited by another viewer; this is a comment\n"
                                      "define command {\n  command_name  quenlo-command-0\n"
                                      "  command_line  /usr/local/bin/check_quenlo.py -H h -P 4223 -S '" +
                                          std::string(secret) +
                                          "' -b io4 -u abc -w 0 -c 0 -w2 0 -c2 0\n}\n"
                                          "define service {\n  service_description  Door ; a comment\n"
                                          "  check_command  quenlo-command-0\n  notifications_enabled  0\n"
                                          "  notification_options  c,r\n}\n");
        const Monitoring stored = read_monitoring(scripts.run(SCRIPT, {"GET"}));
        ASSERT_EQ(stored.rules.size(), 1);
        EXPECT_EQ(stored.rules[0].name, "Door");
        EXPECT_EQ(stored.rules[0].host.secret, "a;b");
    }
}

TEST_F(MonitoringScript, SendsATestMail) {
    const MonitoringMail mail{"a@b", "c@d", "smtp", 25, "me", R"(p $w;'"\;`x` $$)"};
    const QString wish = QString::fromStdString(to_test_json(mail).dump());
    EXPECT_EQ(scripts.run(SCRIPT, {"TEST_EMAIL", wish}), "");
    const QStringList sent = QString::fromStdString(board.read_file("/var/log/mails")).split('\n');
    EXPECT_EQ(sent.mid(0, 6), (QStringList{"-f", "a@b", "-t", "c@d", "-u", "**"}));
    EXPECT_TRUE(sent.contains("password=" + mail.password)) << sent.join('\n').toStdString();
    EXPECT_TRUE(sent.contains("tls=yes"));

    board.write_file("/usr/bin/sendemail", "#!/bin/sh\necho no server >&2\nexit 3\n", 0755);
    const ScriptResult result = scripts.execute(SCRIPT, {"TEST_EMAIL", wish});
    EXPECT_EQ(result.exit_code, 1);
    EXPECT_EQ(result.errors, "no server\n");
}

TEST_F(MonitoringScript, WritesFilesThatOnlyNagiosCanRead) {
    const std::vector<MonitoringRule> rules = {{"A", {"h"}, get_kind("io4"), "abc", {253, 253}, {0, 0}}};
    EXPECT_EQ(apply(rules), "");
    EXPECT_EQ(int(std::filesystem::status(board.folder() / OBJECT_FILE.substr(1)).permissions()), 0640);
    const std::string definitions = board.read_file(OBJECT_FILE), calls = board.read_file("/var/log/calls");
    EXPECT_NE(calls.find("chown 0:120 "), calls.npos) << calls;
    EXPECT_NE(calls.find("systemctl restart nagios\n"), calls.npos) << calls;
    EXPECT_EQ(definitions.find("quenlo-contact"), definitions.npos);

    std::vector<MonitoringRule> bad = rules;
    bad[0].name = "B\n}\ndefine command {";
    EXPECT_EQ(apply(bad), "service_description must not contain control characters");
    EXPECT_EQ(board.read_file(OBJECT_FILE), definitions);

    EXPECT_EQ(scripts.run(SCRIPT, {"APPLY_EMPTY"}), "");
    EXPECT_FALSE(std::filesystem::exists(board.folder() / "usr/local/bin/check_quenlo.py"));
    EXPECT_TRUE(read_monitoring(scripts.run(SCRIPT, {"GET"})).rules.empty());

    std::filesystem::create_directories(board.folder() / "etc/nagios3/conf.d");
    board.write_file("/etc/qn_image_version", "1.9 (full)");
    EXPECT_EQ(apply(rules), "");
    EXPECT_EQ(board.read_file("/etc/nagios3/conf.d/quenlo.cfg"), definitions);
    board.write_file("/usr/bin/systemctl", "#!/bin/sh\nexit 5\n", 0755);
    EXPECT_EQ(scripts.execute(SCRIPT, {"APPLY_EMPTY"}).exit_code, 1);
}

TEST_F(MonitoringScript, ListsTheQuorbletsOfAHost) {
    board.write_file(
        "/etc/quorblets",
        json({{"h",
               {{"secret", "-s"},
                {"quorblets",
                 {{"Hm1", {{"identifier", 27}}}, {"Hm2", {{"identifier", 283}}}, {"xyz", {{"identifier", 13}}}}}}}})
            .dump());
    json found = json::parse(scripts.run(SCRIPT, {"ENUMERATE", "h", "4223", "-s"}).toStdString());
    EXPECT_EQ(found["humidity"], json({"Hm1", "Hm2"}));
    EXPECT_EQ(found["humidity_temp"], json({"Hm2"}));
    EXPECT_EQ(found["secret"], "-s");
    for (const QStringList &host : {QStringList{"h", "4223", "wrong"}, {"nowhere", "4223", ""}}) {
        found = json::parse(scripts.run(SCRIPT, QStringList{"ENUMERATE"} + host).toStdString());
        EXPECT_EQ(found["humidity"], json::array());
    }
}

TEST_F(MonitoringScript, TheCheckCommandReadsEachKind) {
    EXPECT_EQ(apply({{"A", {"h"}, get_kind("io4"), "abc", {0, 0}, {0, 0}}}), "");
    const struct {
        std::string kind;
        json quorblet;
        QString line; // followed by the exit code
        std::string limits = "-w 30 -c 40 -w2 10 -c2 5";
    } CASES[] = {
        {"temperature", {{"identifier", 216}, {"get_temperature", 2345}}, "OK - 23.45 °C 0"},
        {"temperature", {{"identifier", 2113}, {"get_temperature", 3000}}, "WARNING - Reading is high - 30.0 °C 1"},
        {"temperature", {{"identifier", 216}, {"get_temperature", 400}}, "CRITICAL - Reading too low - 4.0 °C 2"},
        {"temperature", {{"identifier", 216}}, "CRITICAL - Error reading value 2"},
        {"ptc_3_wire", {{"identifier", 226}, {"is_sensor_connected", false}}, "CRITICAL - No PTC sensor connected 2"},
        {"ptc_3_wire",
         {{"identifier", 2101}, {"is_sensor_connected", true}, {"get_temperature", 999}},
         "WARNING - Reading is low - 9.99 °C 1"},
        {"humidity", {{"identifier", 27}, {"get_humidity", 415}}, "CRITICAL - Reading too high - 41.5 %RH 2"},
        {"humidity", {{"identifier", 283}, {"get_humidity", 2000}}, "OK - 20.0 %RH 0"},
        {"humidity_temp", {{"identifier", 27}, {"get_humidity", 200}}, "CRITICAL - Error reading value 2"},
        {"ambient_light", {{"identifier", 2131}, {"get_illuminance", 2000}}, "OK - 20.0 Lux 0"},
        {"io4",
         {{"identifier", 29}, {"get_value", 1}},
         "WARNING - CH0 = 1, CH1 = IGN, CH2 = IGN, CH3 = IGN 1",
         "-w 253 -c 0 -w2 253 -c2 0"},
        {"idi4",
         {{"identifier", 2100}, {"get_value", {true, false, true, false}}},
         "CRITICAL - CH0 = 1, CH1 = 0, CH2 = 1, CH3 = 0 2",
         "-w 0 -c 17 -w2 0 -c2 17"},
        {"idi4",
         {{"identifier", 223}, {"get_value", 0}},
         "OK - CH0 = IGN, CH1 = IGN, CH2 = IGN, CH3 = IGN 0",
         "-w 255 -c 255 -w2 0 -c2 0"},
    };
    json quorblets;
    std::string commands;
    QStringList expected;
    const std::string check = "/usr/local/bin/check_quenlo.py ", print_code = "; echo $?\n";
    for (const auto &[kind, quorblet, line, limits] : CASES) {
        const std::string uid = std::to_string(quorblets.size());
        quorblets[uid] = quorblet;
        commands += check + "-H h -P 4223 -b " + kind + " -u " + uid + ' ' + limits + print_code;
        expected += line;
    }
    commands += check + "-H nowhere -P 4223 -b io4 -u 0 " + CASES[0].limits + print_code;
    expected += "CRITICAL - Error occured while connecting 2";
    board.write_file("/etc/quorblets", json({{"h", {{"secret", ""}, {"quorblets", quorblets}}}}).dump());
    const QStringList lines = run_shell(commands);
    ASSERT_EQ(lines.size(), 2 * expected.size()) << lines.join('\n').toStdString();
    for (int i = 0; i < expected.size(); ++i)
        EXPECT_EQ(lines[2 * i] + ' ' + lines[2 * i + 1], expected[i]);
    EXPECT_EQ(run_shell(check + "-H h 2>/dev/null" + print_code), QStringList{"2"});
}

TEST(MonitoringRules, ReportInvalidValues) {
    const MonitoringRule good{"Good", {"h"}, get_kind("io4"), "abc", {}, {}};
    const MonitoringMail good_mail{"a@b", "c@d", "smtp", 25, "user", "pass word"};
    const auto with = [](auto value, auto member, const char *text) {
        value.*member = text;
        return value;
    };
    const auto rule = [&](auto member, const char *text) { return find_problem({good, with(good, member, text)}, {}); };
    EXPECT_EQ(rule(&MonitoringRule::name, "Other"), "");
    EXPECT_EQ(rule(&MonitoringRule::name, ""), "Rule-1, Field-0: Service name empty");
    EXPECT_EQ(rule(&MonitoringRule::name, "Good"), "Rule-1, Field-0: Duplicated service name");
    EXPECT_EQ(rule(&MonitoringRule::name, "é"), "Rule-1, Field-0: Non ASCII character");
    for (const char *name : {"a=b", "a;b", "a\nb", "`a", "a'"})
        EXPECT_EQ(rule(&MonitoringRule::name, name), "Rule-1, Field-0: Service name contains illegal Nagios character")
            << name;
    const auto uid = [&](const char *text) { return find_problem({with(good, &MonitoringRule::uid, text)}, {}); };
    EXPECT_EQ(uid("<Enter UID>"), "Rule-0, Field-3: UID empty");
    EXPECT_EQ(uid("a0"), "Rule-0, Field-3: Invalid UID");

    const auto mail = [&](auto member, const char *text) { return find_problem(with(good_mail, member, text)); };
    EXPECT_EQ(find_problem({good}, good_mail), "");
    EXPECT_EQ(find_problem({good}, MonitoringMail{}), "Email from address empty");
    EXPECT_EQ(mail(&MonitoringMail::from, "a b@c"), "Email from address contains whitespace");
    for (const char *address : {"a", "@", "a@", "@b"})
        EXPECT_EQ(mail(&MonitoringMail::to, address), "Email to address is malformed") << address;
    EXPECT_EQ(mail(&MonitoringMail::username, "é"), "SMTP username contains non ASCII character");
    EXPECT_EQ(mail(&MonitoringMail::password, ""), "SMTP password empty");
}

namespace {

struct ServerMonitoring : Settings {
    ServerMonitoring() { board.set_run("settings_server_monitoring.py", {"GET_LOCALHOST"}, {.output = "bench"}); }

    // Sets what an enumeration of the host finds. A real one takes two seconds.
    void set_found(const std::string &host, const std::string &secret, const json &found) {
        json lists = {{"ptc", json::array()},           {"temperature", json::array()},   {"humidity", json::array()},
                      {"humidity_temp", json::array()}, {"ambient_light", json::array()}, {"io4", json::array()},
                      {"idi4", json::array()}};
        lists.update(found);
        board.set_run("settings_server_monitoring.py", {"ENUMERATE", host, "4223", secret}, {.output = lists.dump()});
    }

    void open_page() {
        page = open_settings("tab_server_monitoring", "servermonitoring");
        wait_until_idle();
    }
    void wait_until_idle() {
        EXPECT_TRUE(bench.wait_for([&] { return !get<QWidget>("pbar_sm_working_wait")->isVisible(); }));
    }

    template <class W> W *get(const char *name) { return page->findChild<W *>(name); }
    template <class W = QWidget> W *cell(const char *table, int row, int column) {
        auto *view = get<QTreeView>(table);
        return qobject_cast<W *>(view->indexWidget(view->model()->index(row, column)));
    }
    template <class W = QWidget> W *rule(int row, int column) { return cell<W>("tview_sm_rules", row, column); }
    template <class W = QWidget> W *host(int row, int column) { return cell<W>("tview_sm_hosts", row, column); }
    int count(const char *table) { return get<QTreeView>(table)->model()->rowCount(); }

    void choose(QComboBox *combo, const QString &text) {
        combo->setCurrentText(text);
        emit combo->activated(combo->currentIndex());
        QCoreApplication::processEvents();
    }
    void type(QLineEdit *edit, const QString &text) {
        edit->selectAll();
        QTest::keyClicks(edit, text);
    }
    void click(const char *button) { get<QPushButton>(button)->click(); }
    void add_host(const QString &name, const QString &secret) {
        click("pbutton_sm_add_host");
        get<QLineEdit>("ledit_sm_add_host_host")->setText(name);
        get<QCheckBox>("chkbox_sm_add_host_authentication")->setChecked(!secret.isEmpty());
        get<QLineEdit>("ledit_sm_add_host_secret")->setText(secret);
        click("pbutton_sm_add_host_add");
        wait_until_idle();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    QString answer(QMessageBox::StandardButton button) {
        auto *box = page->findChild<QMessageBox *>();
        const QString question = box ? box->text() : "nothing";
        if (box)
            box->button(button)->click();
        delete box;
        return question;
    }

    QWidget *page = nullptr;
};

} // namespace

TEST_F(ServerMonitoring, ReadsBackWhatItSaves) {
    set_found("bench", "", {{"ambient_light", {"Li1"}}, {"humidity_temp", {"Hm1", "Hm2"}}});
    const QString secret = R"(it's $5; "\)";
    set_found("far", secret.toStdString(), {{"io4", {"io1"}}});
    open_page();
    EXPECT_EQ(count("tview_sm_hosts"), 1);
    EXPECT_EQ(host<QLineEdit>(0, 1)->text(), "bench");
    EXPECT_FALSE(host(0, 6)->isEnabled());
    EXPECT_FALSE(get<QWidget>("pbutton_sm_save")->isEnabled());

    click("pbutton_sm_add_rule");
    EXPECT_EQ(rule<QComboBox>(0, 3)->currentText(), "Li1");
    EXPECT_EQ(rule<widgetSpinBoxSpanSlider>(0, 4)->sbox_upper->value(), 1075);
    click("pbutton_sm_save");
    EXPECT_EQ(bench.take_message(), "Rule-0, Field-0: Service name empty");
    type(rule<QLineEdit>(0, 0), "Warm");
    choose(rule<QComboBox>(0, 2), "Humidity (Temperature)");
    choose(rule<QComboBox>(0, 3), "Hm2");
    EXPECT_EQ(rule<widgetSpinBoxSpanSlider>(0, 5)->sbox_lower->value(), 16);
    rule<widgetSpinBoxSpanSlider>(0, 5)->sbox_lower->setValue(-20);

    add_host(" far ", secret);
    click("pbutton_sm_add_rule");
    type(rule<QLineEdit>(1, 0), "Door");
    choose(rule<QComboBox>(1, 1), "far");
    choose(rule<QComboBox>(1, 2), "IO4");
    rule(1, 4)->findChildren<QComboBox *>().at(0)->setCurrentIndex(1);
    for (int i = 1; i < 4; ++i)
        rule(1, 4)->findChildren<QComboBox *>().at(i)->setCurrentIndex(2);
    get<QCheckBox>("chkbox_sm_email_enable")->setChecked(true);
    rule<QComboBox>(1, 7)->setCurrentIndex(2);
    const std::pair<const char *, QString> MAIL[] = {{"ledit_sm_email_from", "a@b"},
                                                     {"ledit_sm_email_to", "c@d"},
                                                     {"ledit_sm_email_server", "smtp"},
                                                     {"ledit_sm_email_username", "me"},
                                                     {"ledit_sm_email_password", secret}};
    for (const auto &[name, text] : MAIL)
        type(get<QLineEdit>(name), text);

    click("pbutton_sm_save");
    EXPECT_EQ(bench.take_message(), "Rules saved and applied successfully");
    wait_until_idle();
    const std::string stored = board.read_file(OBJECT_FILE);
    EXPECT_NE(stored.find("-H bench -P 4223 -b humidity_temp -u Hm2 -w 68 -c 68 -w2 16 -c2 -20\n"), stored.npos)
        << stored;
    EXPECT_NE(
        stored.find(
            R"x(-H far -P 4223 -S 'it'"'"'s $$5'"$$(printf '\073')"' "\' -b io4 -u io1 -w 253 -c 0 -w2 253 -c2 0)x"),
        stored.npos)
        << stored;

    ASSERT_EQ(count("tview_sm_rules"), 2);
    EXPECT_FALSE(get<QWidget>("label_sm_unsaved_changes")->isVisible());
    EXPECT_EQ(rule<QLineEdit>(0, 0)->text(), "Warm");
    EXPECT_EQ(rule<QComboBox>(0, 3)->currentText(), "Hm2");
    EXPECT_EQ(rule<widgetSpinBoxSpanSlider>(0, 5)->sbox_lower->value(), -20);
    EXPECT_EQ(rule<QComboBox>(1, 1)->currentText(), "far");
    EXPECT_EQ(rule(1, 4)->findChildren<QComboBox *>().at(0)->currentText(), "CH 0: HI");
    EXPECT_EQ(rule<QComboBox>(1, 7)->currentText(), "Critical/Warning");
    EXPECT_EQ(get<QLineEdit>("ledit_sm_email_password")->text(), secret);
    const int far = host<QLineEdit>(0, 1)->text() == "far" ? 0 : 1;
    EXPECT_EQ(host<QLineEdit>(far, 4)->text(), secret);
    EXPECT_EQ(host<QLineEdit>(far, 4)->echoMode(), QLineEdit::Password);

    // Each remove button is part of the row that it removes.
    host<QPushButton>(far, 6)->click();
    EXPECT_TRUE(answer(QMessageBox::Yes).startsWith("There are rules which depend on this host."));
    EXPECT_EQ(count("tview_sm_rules"), 1);
    EXPECT_EQ(count("tview_sm_hosts"), 1);
    const QPointer<QPushButton> remove = rule<QPushButton>(0, 8);
    QTest::mouseDClick(remove, Qt::LeftButton); // the second half of a double click on the rule that was here before
    QTest::mouseRelease(remove, Qt::LeftButton);
    EXPECT_EQ(count("tview_sm_rules"), 1);
    remove->click();
    EXPECT_TRUE(remove) << "it is still at work";
    EXPECT_EQ(count("tview_sm_rules"), 0);
    EXPECT_FALSE(get<QCheckBox>("chkbox_sm_email_enable")->isChecked());
    click("pbutton_sm_save");
    EXPECT_EQ(bench.take_message(), "Rules saved and applied successfully");
    EXPECT_FALSE(std::filesystem::exists(board.folder() / OBJECT_FILE.substr(1)));
    wait_until_idle();
}

TEST_F(ServerMonitoring, KeepsTheRulesOfAnUnreachableHost) {
    set_found("bench", "", json::object());
    board.set_run("settings_server_monitoring.py", {"ENUMERATE", "far", "4224", "s"}, {.exit_code = 1});
    const json rule_of_far = {{"name", "Warm"},
                              {"host", "far"},
                              {"quorblet", "temperature"},
                              {"uid", "tmp"},
                              {"warning_low", "10"},
                              {"warning_high", "20"},
                              {"critical_low", "5"},
                              {"critical_high", "30"},
                              {"email_notification_enabled", "0"},
                              {"email_notifications", "c,r"}};
    const json stored = {{"rules", json::array({rule_of_far})},
                         {"email", nullptr},
                         {"hosts", {{"far", {{"port", "4224"}, {"secret", "s"}}}}}};
    board.set_run("settings_server_monitoring.py", {"GET"}, {.exit_code = 1, .errors = "no way"});
    open_page();
    EXPECT_EQ(bench.take_message(), "Error occured while trying to get existing rules:\n\nScript error 1: no way");
    click("pbutton_sm_add_rule");
    EXPECT_EQ(bench.take_message(), "No localhost found");
    get<QCheckBox>("chkbox_sm_email_enable")->setChecked(true);
    EXPECT_FALSE(get<QWidget>("pbutton_sm_save")->isEnabled()) << "it would replace rules that were never read";

    board.set_run("settings_server_monitoring.py", {"GET"}, {.output = stored.dump()});
    click("pbutton_sm_refresh");
    EXPECT_EQ(bench.take_message(), "Enumeration failed");
    wait_until_idle();
    ASSERT_EQ(count("tview_sm_rules"), 1);
    EXPECT_EQ(rule<QComboBox>(0, 1)->currentText(), "far");
    EXPECT_EQ(rule<QComboBox>(0, 3)->currentText(), "tmp");

    // Renaming a host also changes its rules.
    const int far = host<QLineEdit>(0, 1)->text() == "far" ? 0 : 1;
    type(host<QLineEdit>(far, 1), "near");
    EXPECT_EQ(rule<QComboBox>(0, 1)->currentText(), "near");
    EXPECT_EQ(rule<QComboBox>(0, 3)->currentText(), "<Enter UID>");
    type(rule<QComboBox>(0, 3)->lineEdit(), "tmp");
    type(host<QLineEdit>(far, 1), "bench");
    EXPECT_EQ(rule<QComboBox>(0, 3)->currentText(), "tmp");
    click("pbutton_sm_save");
    EXPECT_EQ(bench.take_message(), "The host already exists");

    click("pbutton_sm_remove_all_rules");
    EXPECT_TRUE(answer(QMessageBox::Yes).startsWith("This will remove all the rules those do not depend"));
    EXPECT_EQ(count("tview_sm_rules"), 0);
    EXPECT_TRUE(get<QWidget>("pbutton_sm_save")->isEnabled());

    board.set_run("settings_server_monitoring.py", {"GET"}, {.exit_code = 1});
    click("pbutton_sm_refresh");
    bench.take_message();
    click("pbutton_sm_add_rule");
    EXPECT_FALSE(get<QWidget>("pbutton_sm_save")->isEnabled()) << "the board may have other rules by now";
}

TEST_F(ServerMonitoring, RequiresItsServiceAndANewerImage) {
    const struct {
        const char *image, *services, *notice;
    } CASES[] = {{"1.5 (full)", "servermonitoring", "label_sm_unsupported"}, {"1.6 (full)", "", "label_sm_disabled"}};
    for (const auto &[image, services, notice] : CASES) {
        board.write_file("/etc/qn_image_version", image);
        page = open_settings("tab_server_monitoring", services);
        EXPECT_TRUE(get<QLabel>(notice)->isVisible());
        EXPECT_FALSE(get<QWidget>("sarea_sm")->isVisible());
        bench.close("oxa");
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}
