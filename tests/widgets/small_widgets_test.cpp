#include <gtest/gtest.h>

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QSlider>
#include <QStandardItemModel>
#include <QTest>
#include <QTreeView>

#include "tests/support/soon.h"
#include "widgets/address_edit.h"
#include "widgets/color_button.h"
#include "widgets/controls.h"
#include "widgets/digit_validators.h"
#include "widgets/follow_end.h"
#include "widgets/index_label.h"
#include "widgets/level_bar.h"
#include "widgets/readable_color.h"
#include "widgets/secret_row.h"
#include "widgets/slider_spin.h"
#include "widgets/spin_boxes.h"
#include "widgets/typing.h"
#include "widgets/value_control.h"

namespace {

void type(QWidget &field, const QString &text) {
    field.setFocus();
    QTest::keyClick(&field, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(&field, text);
    QTest::keyClick(&field, Qt::Key_Return);
}

void paste(QAbstractSpinBox &spin, const QString &text) {
    spin.selectAll();
    spin.findChild<QLineEdit *>()->insert(text);
}

QColor color_at(QWidget &widget, int x, int y) {
    return widget.grab().toImage().pixelColor(x, y);
}

} // namespace

TEST(SpinBoxHex, ShowsAndReadsBlocksOfHexadecimalDigits) {
    SpinBoxHex spin;
    EXPECT_EQ(spin.text(), "00");
    spin.setMaximum(0xABCDEF);
    spin.setValue(0x5);
    EXPECT_EQ(spin.text(), "05");
    type(spin, "1 0 5");
    EXPECT_EQ(spin.value(), 0x105);
    EXPECT_EQ(spin.text(), "01 05");
    type(spin, "ffffffff");
    EXPECT_EQ(spin.value(), 0xABCDEF);
    EXPECT_EQ(spin.text(), "AB CD EF");
    type(spin, "123456789"); // the ninth digit is rejected
    EXPECT_EQ(spin.value(), 0xABCDEF);
    type(spin, "1g2");
    EXPECT_EQ(spin.value(), 0x12);

    spin.setValue(0xABCDE);
    spin.enable_hex_mode(4);
    EXPECT_EQ(spin.text(), "000A BCDE");
    spin.disable_hex_mode();
    EXPECT_EQ(spin.text(), "703710");
    type(spin, "12");
    EXPECT_EQ(spin.value(), 12);
}

TEST(LeadingZeroSpinBox, PadsWithZeros) {
    LeadingZeroSpinBox spin;
    EXPECT_EQ(spin.text().toInt(), 0);
    spin.setRange(-99, 99);
    spin.use_leading_zeros(3);
    spin.setValue(-7);
    EXPECT_EQ(spin.text(), "-07");
    spin.use_leading_zeros(2);
    type(spin, "08");
    EXPECT_EQ(spin.value(), 8);
    EXPECT_EQ(spin.text(), "08");
    spin.use_leading_zeros(0);
    EXPECT_EQ(spin.text(), "8");
}

TEST(LeadingZeroSpinBox, ReadsLocalDigitsAndThousandsSeparators) {
    LeadingZeroSpinBox spin;
    spin.setRange(1, 65536);
    spin.setLocale(QLocale("en_US"));
    type(spin, "40,001");
    EXPECT_EQ(spin.value(), 40001);
    EXPECT_EQ(spin.text(), "040001");
    spin.setLocale(QLocale("fa_IR"));
    paste(spin, "\u06F2\u06F0\u06F2\u06F6");
    EXPECT_EQ(spin.value(), 2026);
}

TEST(DecimalSpinBox, AcceptsBothDecimalSeparatorsInEveryLanguage) {
    const struct {
        const char *text;
        double value;
    } cases[] = {
        {"1.25", 1.25}, {"1,25", 1.25}, {",5", 0.5}, {"1.250", 1.25}, {"1.250,5", 1250.5}, {"1,250.5", 1250.5},
    };
    for (const char *language : {"en_US", "de_DE", "fr_FR", "fa_IR", "ar_EG"}) {
        for (const auto &[text, value] : cases) {
            SCOPED_TRACE(std::string(text) + " in " + language);
            DecimalSpinBox typed({0, 2000, 3, 1, " hPa"}, 1000), pasted({0, 2000, 3, 1, " hPa"}, 1000);
            typed.setLocale(QLocale(language));
            type(typed, text);
            EXPECT_EQ(typed.value(), value);

            pasted.setLocale(QLocale(language));
            paste(pasted, text);
            EXPECT_EQ(pasted.value(), value);
        }
    }
}

TEST(DecimalSpinBox, IsTypedUntilEditingEnds) {
    DecimalSpinBox spin({0, 12, 3, 0.1, " V"}, 1000);
    spin.setLocale(QLocale("de_DE"));
    follow_typing(&spin);
    for (const char key : {'1', '.', '5'}) {
        QTest::keyClick(&spin, key);
        EXPECT_TRUE(is_typed(&spin)) << key;
    }
    QTest::keyClick(&spin, Qt::Key_Return);
    EXPECT_FALSE(is_typed(&spin));
    paste(spin, "1.5");
    EXPECT_TRUE(is_typed(&spin));
    spin.setValue(3);
    EXPECT_FALSE(is_typed(&spin));
}

TEST(DecimalSpinBox, AcceptsIntegersWithAndWithoutThousandsSeparators) {
    for (const char *language : {"en_US", "de_DE", "fr_FR", "ar_EG"}) {
        for (const char *text : {"1500000", "1.500.000", "1,500,000"}) {
            SCOPED_TRACE(std::string(text) + " in " + language);
            DecimalSpinBox typed({1, 4e9, 0, 1, {}}, 1), pasted({1, 4e9, 0, 1, {}}, 1);
            typed.setLocale(QLocale(language));
            type(typed, text);
            EXPECT_EQ(typed.value(), 1'500'000);

            pasted.setLocale(QLocale(language));
            paste(pasted, text);
            EXPECT_EQ(pasted.value(), 1'500'000);
            paste(pasted, "1.5");
            paste(pasted, "1,5");
            EXPECT_EQ(pasted.value(), 1'500'000);
        }
    }
}

TEST(DecimalSpinBox, RejectsInvalidNumbers) {
    for (const char *language : {"en_US", "de_DE"}) {
        DecimalSpinBox spin({0, 2000, 3, 1, {}}, 1000);
        spin.setLocale(QLocale(language));
        spin.setValue(7);
        for (const char *text : {"1.250.000", "1,250,000", "1.2.5", "1,2.5"}) {
            paste(spin, text);
            EXPECT_EQ(spin.value(), 7) << text << " in " << language;
        }
    }
}

TEST(DigitValidators, ValidateAndGroupTheDigits) {
    const HexValidator can(8), modbus(246, 4), any, none(0);
    const BinValidator coils(1968, 1), bits;
    const auto groups = [](int count, const QString &group) { return (group + ' ').repeated(count).trimmed(); };
    const struct {
        const QValidator &validator;
        QString text;
        QValidator::State state;
        QString fixed;
    } cases[] = {
        {can, groups(8, "0A"), QValidator::Acceptable, groups(8, "0A")},
        {can, groups(9, "0A"), QValidator::Invalid, {}},
        {can, "1234", QValidator::Intermediate, "12 34"},
        {can, "abc", QValidator::Intermediate, "AB 0C"},
        {can, " 12", QValidator::Intermediate, "12"},
        {can, "  ", QValidator::Intermediate, ""},
        {can, "", QValidator::Intermediate, ""},
        {can, "1G", QValidator::Invalid, {}},
        {modbus, groups(123, "12AB"), QValidator::Acceptable, groups(123, "12AB")},
        {modbus, groups(124, "12AB"), QValidator::Invalid, {}},
        {modbus, "12345", QValidator::Intermediate, "1234 0005"},
        {any, groups(1000, "FF"), QValidator::Acceptable, groups(1000, "FF")},
        {none, "", QValidator::Acceptable, ""},
        {none, "0", QValidator::Invalid, {}},
        {coils, "1 0 1", QValidator::Acceptable, "1 0 1"},
        {coils, "101", QValidator::Intermediate, "1 0 1"},
        {coils, "12", QValidator::Invalid, {}},
        {coils, "", QValidator::Acceptable, ""},
        {coils, groups(1969, "1"), QValidator::Invalid, {}},
        {bits, "10101", QValidator::Intermediate, "1010 1"},
    };
    for (const auto &[validator, text, state, fixed] : cases) {
        QString changed = text;
        int position = 0;
        EXPECT_EQ(validator.validate(changed, position), state) << text.toStdString();
        EXPECT_EQ(changed, text.toUpper());
        if (state == QValidator::Invalid)
            continue;
        validator.fixup(changed);
        EXPECT_EQ(changed, fixed) << text.toStdString();
    }
}

TEST(SliderSpinSyncer, KeepsBothInSyncAndReportsEachEditOnce) {
    using Follow = SliderSpinSyncer::Follow;
    const struct {
        Follow follow;
        std::vector<int> typed; // values reported while 12 is typed and confirmed
    } cases[] = {{Follow::editing_finished, {12}}, {Follow::value_changed, {1, 12}}};
    for (const auto &[follow, typed] : cases) {
        QSlider slider;
        QSpinBox spin;
        std::vector<int> reported;
        const auto take_reported = [&] { return std::exchange(reported, {}); };
        SliderSpinSyncer syncer(&slider, &spin, [&](int value) { reported.push_back(value); }, follow);
        slider.setValue(7);
        EXPECT_EQ(spin.value(), 7);
        EXPECT_EQ(take_reported(), std::vector{7});
        type(spin, "12");
        EXPECT_EQ(slider.value(), 12);
        EXPECT_EQ(take_reported(), typed);

        syncer.set_value(30);
        EXPECT_EQ(slider.value(), 30);
        EXPECT_EQ(spin.value(), 30);
        EXPECT_EQ(take_reported(), std::vector<int>());

        slider.setTracking(false);
        slider.setSliderDown(true);
        slider.setSliderPosition(40);
        EXPECT_EQ(spin.value(), 40);
        EXPECT_EQ(take_reported(), std::vector<int>());
        slider.setSliderDown(false);
        EXPECT_EQ(take_reported(), std::vector{40});
    }
}

TEST(SliderSpinSyncer, LeavingAnUnchangedFieldReportsNothingButEnterRepeatsItsValue) {
    QSlider slider;
    QSpinBox spin;
    std::vector<int> reported;
    SliderSpinSyncer syncer(&slider, &spin, [&](int value) { reported.push_back(value); });
    syncer.set_value(5);
    QFocusEvent left(QEvent::FocusOut, Qt::TabFocusReason);
    QApplication::sendEvent(&spin, &left);
    EXPECT_EQ(reported, std::vector<int>());
    QTest::keyClick(&spin, Qt::Key_Return);
    EXPECT_EQ(reported, std::vector{5});
    spin.stepUp();
    QApplication::sendEvent(&spin, &left);
    EXPECT_EQ(reported, (std::vector{5, 6}));
}

TEST(SliderSpin, IsNamedByItsTitleAndFilledWithoutAReport) {
    QWidget form;
    const struct {
        SliderSpin *control;
        const char *name, *accessible_name;
    } cases[] = {
        {new SliderSpinColumn("Position<br>(°/100)", {.minimum = -9000, .maximum = 9000}, &form), "position",
         "Position (°/100)"},
        {add_row(&form, "Volume:", new SliderSpinRow({.minimum = -9000, .maximum = 9000})), "volume", "Volume:"}};
    for (const auto &[control, name, accessible_name] : cases) {
        auto *slider = form.findChild<QSlider *>(QString("slider_") + name);
        auto *spin = form.findChild<QSpinBox *>(QString("spin_") + name);
        ASSERT_TRUE(slider && spin) << name;
        EXPECT_EQ(slider->accessibleName(), accessible_name);
        EXPECT_EQ(spin->accessibleName(), accessible_name);

        std::vector<int> reported;
        QObject::connect(control, &SliderSpin::value_changed, [&](int value) { reported.push_back(value); });
        fill(control, 500);
        EXPECT_EQ(control->value(), 500);
        fill(control, 9001); // out of range
        EXPECT_EQ(control->value(), 9000);
        EXPECT_EQ(reported, std::vector<int>());

        control->set_range(10'000, 20'000);
        EXPECT_EQ(slider->value(), 10'000);
        EXPECT_EQ(control->value(), 10'000);
        EXPECT_EQ(reported, std::vector{10'000});
    }
}

TEST(ColorButton, IsPaintedAsALamp) {
    ColorButton lamp;
    lamp.resize(20, 20);
    lamp.grab(); // must work before initialize()
    lamp.initialize({Qt::red, Qt::green}, Qt::black, Qt::white);
    EXPECT_EQ(color_at(lamp, 10, 10), QColor(Qt::black));
    EXPECT_EQ(color_at(lamp, 0, 19), QColor(Qt::white));
    lamp.switch_on();
    EXPECT_EQ(color_at(lamp, 10, 10), QColor(Qt::red));
    lamp.switch_on(1);
    EXPECT_EQ(color_at(lamp, 1, 1), QColor(Qt::green));
    lamp.initialize({Qt::red}, Qt::black, Qt::white, ColorButton::Style::circular);
    EXPECT_EQ(color_at(lamp, 10, 10), QColor(Qt::red));
    EXPECT_NE(color_at(lamp, 1, 1), QColor(Qt::red));
    lamp.switch_off();
    EXPECT_FALSE(lamp.on());
    EXPECT_EQ(color_at(lamp, 10, 10), QColor(Qt::black));
}

TEST(LevelBar, FillsFromTheLowestToTheHighestLevel) {
    LevelBar bar(300, 1000);
    const auto filled = [&] {
        const QImage image = bar.grab().toImage();
        int width = 0;
        while (image.pixelColor(3 + width, 8) != QColor(245, 245, 245))
            ++width;
        return width;
    };
    EXPECT_EQ(bar.size(), QSize(206, 16));
    for (const auto &[value, width] : {std::pair(0, 1), {300, 1}, {650, 100}, {1000, 200}, {5000, 200}}) {
        bar.set_value(value);
        EXPECT_EQ(filled(), width) << value;
    }
}

TEST(IndexLabel, TakesTheColorOfItsBand) {
    IndexLabel label("UV Index");
    EXPECT_EQ(label.text(), " UV Index: ? ");
    const struct {
        double index;
        const char *text, *background, *color;
    } cases[] = {{0, "0.0", "green", "white"},
                 {624 / 250.0, "2.5", "yellow", "black"},
                 {5.4, "5.4", "yellow", "black"},
                 {5.5, "5.5", "orange", "black"},
                 {7.5, "7.5", "red", "white"},
                 {10.5, "10.5", "magenta", "white"},
                 {400000, "400000.0", "magenta", "white"}};
    for (const auto &[index, text, background, color] : cases) {
        label.set_index(index);
        EXPECT_EQ(label.text(), QString(" UV Index: %1 ").arg(text));
        EXPECT_EQ(label.styleSheet(), QString("QLabel { background : %1; color : %2 }").arg(background, color));
    }
}

TEST(AddressEdits, ShowTheBytesInTheirOrder) {
    QWidget form;
    auto *ip = add_row(&form, "IP:", new IpEdit);
    auto *gateway = add_row(&form, "Gateway:", new IpEdit(IpEdit::Order::last_byte_left));
    auto *mac = add_row(&form, "MAC Address:", new MacEdit);
    const auto field = [&](const char *name) { return form.findChild<QSpinBox *>(name); };

    ip->set_address({192, 168, 0, 1});
    EXPECT_EQ(field("spin_ip_0")->value(), 192);
    type(*field("spin_ip_3"), "254");
    EXPECT_EQ(ip->address(), (IpEdit::Address{192, 168, 0, 254}));

    gateway->set_address({1, 0, 168, 192});
    EXPECT_EQ(field("spin_gateway_0")->value(), 192);
    EXPECT_EQ(gateway->address(), (IpEdit::Address{1, 0, 168, 192}));

    mac->set_address({0xDC, 0xA6, 0x32, 1, 2, 3});
    EXPECT_EQ(field("spin_mac_address_0")->text(), "DC");
    type(*field("spin_mac_address_5"), "ff");
    EXPECT_EQ(mac->address(), (MacEdit::Address{0xDC, 0xA6, 0x32, 1, 2, 0xFF}));
}

TEST(SecretRow, FollowsUseAuthentication) {
    QWidget form;
    auto *use = add_row(&form, "", new QCheckBox("Use Authentication"));
    auto *secret = add_row(&form, "Secret:", new SecretRow(5));
    auto *edit = form.findChild<QLineEdit *>("edit_secret");
    auto *label = form.findChild<QLabel *>("label_secret");
    secret->show_with(use);
    form.show();
    EXPECT_FALSE(edit->isVisible());
    EXPECT_FALSE(label->isVisible());

    secret->set_secret("hidden");
    EXPECT_TRUE(use->isChecked());
    EXPECT_TRUE(edit->isVisible());
    EXPECT_TRUE(label->isVisible());
    EXPECT_EQ(secret->secret(), "hidde");
    EXPECT_EQ(edit->echoMode(), QLineEdit::Password);
    form.findChild<QCheckBox *>("check_secret_show_characters")->click();
    EXPECT_EQ(edit->echoMode(), QLineEdit::Normal);

    use->click();
    EXPECT_FALSE(label->isVisible());
    EXPECT_EQ(secret->secret(), "");
    use->click();
    secret->set_secret("");
    EXPECT_FALSE(use->isChecked());
}

TEST(SecretRow, IsEnabledByChangePassword) {
    QCheckBox change("Change Password");
    SecretRow password(64);
    password.enable_with(&change);
    EXPECT_FALSE(password.isEnabled());
    change.click();
    EXPECT_TRUE(password.isEnabled());
}

TEST(FollowEnd, StaysAtTheEndUnlessTheUserHasScrolledAway) {
    QStandardItemModel rows;
    QTreeView view;
    view.setFocusPolicy(Qt::NoFocus); // without the focus, there is no current row to scroll to
    view.setModel(&rows);
    follow_end(&view);
    const QScrollBar *bar = view.verticalScrollBar();
    const auto add_rows = [&] {
        const int maximum = bar->maximum();
        for (int i = 0; i < 100; ++i)
            rows.appendRow(new QStandardItem("row"));
        EXPECT_TRUE(soon([&] { return bar->maximum() >= maximum + 50; }));
    };
    view.resize(200, 400);
    view.show();
    add_rows();
    EXPECT_EQ(bar->value(), bar->maximum());
    rows.removeRows(0, 10);
    view.resize(200, 200);
    EXPECT_TRUE(soon([&] { return bar->maximum() > 80; }));
    EXPECT_EQ(bar->value(), bar->maximum());

    view.scrollTo(rows.index(40, 0), QTreeView::PositionAtTop);
    add_rows();
    rows.removeRows(0, 10);
    EXPECT_EQ(bar->value(), 30);
}

TEST(ReadableColor, DependsOnTheWindow) {
    const QPalette light(Qt::black, QColor(239, 239, 239)), dark(Qt::white, QColor(53, 53, 53));
    for (const QString color : {"green", "blue", "red", "magenta", "#ff5500", "black"}) {
        SCOPED_TRACE(color.toStdString());
        EXPECT_EQ(readable_name(color, light), color);
        const QColor tone = readable_color(QColor(color), dark);
        EXPECT_GT(qGray(tone.rgb()), 110);
        EXPECT_NEAR(tone.hsvHue(), QColor(color).hsvHue(), 1) << "still the same colour";
    }
    for (const QString color : {"yellow", "orange"}) {
        SCOPED_TRACE(color.toStdString());
        EXPECT_EQ(readable_name(color, dark), color);
        const QColor tone = readable_color(QColor(color), light);
        EXPECT_LT(qGray(tone.rgb()), 150);
        EXPECT_NEAR(tone.hsvHue(), QColor(color).hsvHue(), 1);
    }
}
