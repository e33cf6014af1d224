#include "tests/plugin_system/tab_cases.h"

using testing::ElementsAreArray;

namespace {

QStringList shown_texts(const QWidget *window) {
    QStringList texts;
    for (const auto *widget : window->findChildren<QWidget *>()) {
        for (const char *property : {"text", "currentText"}) {
            if (const QVariant text = widget->property(property); text.isValid() && !widget->isHidden())
                texts += text.toString();
        }
    }
    return texts;
}

} // namespace

void expect_shown(const QWidget *window, const QStringList &expected) {
    const auto all_shown = [&] {
        const QStringList texts = shown_texts(window);
        return std::all_of(expected.begin(), expected.end(), [&](const QString &text) { return texts.contains(text); });
    };
    EXPECT_TRUE(TabBench::wait_for(all_shown)) << expected.join(" | ").toStdString() << "\nare not all in\n"
                                               << shown_texts(window).join(" | ").toStdString();
}

void make_change(QWidget *window, const Change &change) {
    auto *widget = window->findChild<QWidget *>(QString::fromStdString(change.control));
    ASSERT_TRUE(widget) << change.control;
    if (auto *combo = qobject_cast<QComboBox *>(widget)) {
        combo->setCurrentText(QString::fromStdString(change.value));
    } else if (auto *spin = qobject_cast<QSpinBox *>(widget)) {
        spin->setValue(change.value);
        emit spin->editingFinished();
    } else if (auto *decimal = qobject_cast<QDoubleSpinBox *>(widget)) {
        decimal->setValue(change.value);
        emit decimal->editingFinished();
    } else if (auto *slider = qobject_cast<QSlider *>(widget)) {
        slider->setValue(change.value);
    } else if (auto *edit = qobject_cast<QLineEdit *>(widget)) {
        edit->setText(QString::fromStdString(change.value));
        emit edit->editingFinished();
    } else if (auto *button = qobject_cast<QAbstractButton *>(widget)) {
        if (change.value.is_null() || button->isChecked() != change.value)
            button->click();
    } else {
        FAIL() << change.control << " is no control that a case can change";
    }
}

TEST_P(TabCases, ShowAndConfigureTheDevice) {
    const TabCase &c = GetParam();
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug(c.kind, "abc", {.firmware = c.firmware});
    for (const auto &[function, value] : c.answers)
        device.set(function, value);
    PluginBase *tab = bench.open("abc");

    expect_shown(tab, c.shown);

    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device), ElementsAreArray(c.written_at_start));
    for (const Change &change : c.changes) {
        SCOPED_TRACE(change.control);
        make_change(tab, change);
        bench.finish_calls();
        EXPECT_THAT(bench.take_written(device), ElementsAreArray(change.written));
        expect_shown(tab, change.shown);
    }
}
