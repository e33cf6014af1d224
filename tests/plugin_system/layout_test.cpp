#include "tests/plugin_system/tab_cases.h"

#include <QAccessible>
#include <QGroupBox>
#include <QScrollArea>

#include "widgets/combo_name_filter.h"

namespace {

void check_each_tab(const std::function<void(TabBench &bench, PluginBase &tab)> &check) {
    TabBench bench;
    for (const DeviceClass *kind : device_classes()) {
        if (kind->identifier == 0 || kind->url_part == "oxa")
            continue;
        SCOPED_TRACE(kind->url_part);
        bench.simulator.plug(*kind, "abc");
        check(bench, *bench.add("abc"));
        bench.close("abc");
        bench.simulator.unplug("abc");
    }
}

// Returns what a screen reader says when the control gets the focus, apart from its value and the title of its group.
QString spoken_name(QWidget *control) {
    QShowEvent shown;
    QApplication::sendEvent(control, &shown);
    QAccessibleInterface *spoken = QAccessible::queryAccessibleInterface(control);
    if (qobject_cast<QAbstractButton *>(control))
        return spoken->text(QAccessible::Name);
    for (const auto &[label, relation] : spoken->relations(QAccessible::Label)) {
        if (qobject_cast<QLabel *>(label->object()))
            return label->text(QAccessible::Name);
    }
    return qobject_cast<QComboBox *>(control) ? spoken->text(QAccessible::Description) : control->accessibleName();
}

// Returns the title of the control's group, which screen readers say, too.
QString group_of(const QWidget *control) {
    const QWidget *group = control->parentWidget();
    while (group && !qobject_cast<const QGroupBox *>(group))
        group = group->parentWidget();
    return group ? static_cast<const QGroupBox *>(group)->title() : "";
}

// Returns what can get the focus by keyboard, apart from containers.
std::vector<QWidget *> controls_of(const PluginBase &tab) {
    std::vector<QWidget *> controls;
    for (auto *widget : tab.findChildren<QWidget *>()) {
        const bool is_container = qobject_cast<QScrollArea *>(widget) || qobject_cast<QTabBar *>(widget);
        const bool takes_focus = widget->focusPolicy() & Qt::TabFocus && !widget->focusProxy();
        if (takes_focus && !is_container && widget->window() == tab.window())
            controls.push_back(widget);
    }
    return controls;
}

} // namespace

TEST(MeasuringTab, ValuesDoNotMoveWhenATextBesideThemChanges) {
    const struct {
        std::string kind;
        TabBench::Call answer, other_answer;
        QString value, other_text;
    } cases[] = {
        {"ambient_light_v3", {"get_illuminance", 500}, {"get_illuminance", 0}, "Illuminance", "Illuminance is invalid"},
        {"air_quality",
         {"get_all_values", {87, 1, 2000, 4567, 101325}},
         {"get_all_values", {87, 0, 2000, 4567, 101325}},
         "IAQ Index",
         "(Accuracy: Unreliable)"},
        {"industrial_ptc",
         {"get_temperature", 2345}, // fixed, since a wider text would move the label
         {"is_sensor_connected", false},
         "Temperature",
         "Sensor is <font color=\"red\">not connected</font>"},
    };
    for (const auto &[kind, answer, other_answer, value, other_text] : cases) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.set(answer.first, answer.second);
        PluginBase *tab = bench.open("abc");
        const auto *label = tab->findChild<QLabel *>("label_" + value.toLower().replace(' ', '_'));
        ASSERT_TRUE(TabBench::wait_for([&] { return label->text() != value; }));
        bench.finish_calls();
        QApplication::processEvents();
        const QPoint place = label->mapTo(tab, QPoint());
        device.set(other_answer.first, other_answer.second);
        expect_shown(tab, {other_text});
        QApplication::processEvents();
        EXPECT_EQ(label->mapTo(tab, QPoint()), place);
    }
}

TEST(Tabs, FitIntoTheWindow) {
    static constexpr int ROOM = 910; // in pixels, between the margins
    check_each_tab([](TabBench &, const PluginBase &tab) { EXPECT_LE(tab.minimumSizeHint().width(), ROOM); });
}

TEST(Tabs, HaveADistinctNameForEachControl) {
    const ComboNameFilter filter(qApp); // as in the program
    check_each_tab([](TabBench &bench, PluginBase &tab) {
        tab.start_plugin();
        EXPECT_TRUE(TabBench::wait_for([&] { return tab.is_started(); }));
        bench.finish_calls(); // the texts of some buttons depend on the device
        std::set<std::tuple<std::string, QString, QString>> names;
        for (QWidget *control : controls_of(tab)) {
            const std::string type = control->metaObject()->className();
            const QString name = spoken_name(control);
            EXPECT_FALSE(name.isEmpty()) << type << " " << control->objectName().toStdString();
            if (control->isVisibleTo(&tab) && control->isEnabled()) {
                EXPECT_TRUE(names.emplace(type, name, group_of(control)).second) << type << " " << name.toStdString();
            }
        }
    });
}
