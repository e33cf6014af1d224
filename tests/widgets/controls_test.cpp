#include "widgets/controls.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalSpy>
#include <QTreeWidget>

TEST(Controls, FillingDoesNotCallTheChangeHandler) {
    QComboBox combo;
    combo.addItem("2 wire", 4);
    combo.addItem("3 wire", 5);
    QSignalSpy combo_changed(&combo, qOverload<int>(&QComboBox::currentIndexChanged));
    fill(&combo, 5);
    EXPECT_EQ(combo.currentIndex(), 1);
    fill(&combo, 77);
    EXPECT_EQ(combo.currentIndex(), -1);
    EXPECT_EQ(combo_changed.count(), 0);

    QSpinBox spin;
    spin.setRange(1, 40);
    QSignalSpy spin_changed(&spin, qOverload<int>(&QSpinBox::valueChanged));
    fill(&spin, 4'000'000'000);
    EXPECT_EQ(spin.value(), 40);
    EXPECT_EQ(spin_changed.count(), 0);

    QCheckBox check;
    QSignalSpy toggled(&check, &QCheckBox::toggled);
    fill(&check, true);
    EXPECT_TRUE(check.isChecked());
    EXPECT_EQ(toggled.count(), 0);
}

TEST(Controls, AreNamedByTheirKindAndText) {
    QCheckBox check;
    QPushButton button;
    QTreeWidget tree;
    QLineEdit edit;
    EXPECT_EQ(named(&check, "Enable LED")->objectName(), "check_enable_led");
    EXPECT_EQ(named(&button, "&Save...")->objectName(), "button_save");
    EXPECT_EQ(named(&tree, "Devices")->objectName(), "tree_devices");
    EXPECT_EQ(named(&edit, "  PM2.5 [µg/m³]:")->objectName(), "edit_pm2_5_µg_m");
}

TEST(Controls, ARowIsFoundByItsLabel) {
    QWidget form;
    QComboBox *combo = add_row(&form, "Wire Type:", new QComboBox);
    EXPECT_EQ(combo->objectName(), "combo_wire_type");
    EXPECT_EQ(form.findChild<QLabel *>("label_wire_type")->buddy(), combo);

    auto *port = new QSpinBox;
    port->setObjectName("spin_port");
    EXPECT_EQ(add_row(&form, "WebSocket Port:", port)->objectName(), "spin_port");

    QLabel *value = add_row(&form, "Sensor Version:", new QLabel("2"));
    EXPECT_EQ(form.findChild<QLabel *>("label_sensor_version"), value);
}

TEST(Controls, AHiddenRowLeavesNoGapAndReturnsToItsPlace) {
    QWidget form;
    std::vector<QSpinBox *> rows;
    const auto height = [&] { return form.sizeHint().height(); };
    const auto add = [&] { rows.push_back(add_row(&form, QString("Row %1:").arg(rows.size()), new QSpinBox)); };
    add();
    add();
    const int two_rows = height();
    add();
    show_row(rows[1], false);
    add(); // while another row is hidden
    show_row(rows[2], false);
    EXPECT_EQ(height(), two_rows);

    show_row(rows[2], true);
    show_row(rows[1], true);
    form.show();
    for (std::size_t i = 1; i < rows.size(); ++i)
        EXPECT_GT(rows[i]->y(), rows[i - 1]->y()) << i;
    EXPECT_TRUE(form.findChild<QLabel *>("label_row_1")->isVisible());
}
