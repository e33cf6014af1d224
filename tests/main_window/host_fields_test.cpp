#include "main_window/host_fields.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QTest>

namespace {

class HostFieldsTest : public testing::Test {
protected:
    const HostInfo bench{"bench", 4223, true, "sesame", true}, desk{"desk", 5000};
    HostFields fields{{bench, desk}};
    QComboBox *combo = fields.findChild<QComboBox *>();
    QSpinBox *port = fields.findChild<QSpinBox *>();
    QLineEdit *secret = fields.findChild<QLineEdit *>("edit_secret");
};

} // namespace

TEST_F(HostFieldsTest, EachHostKeepsItsOwnOptions) {
    EXPECT_EQ(fields.choose(), bench);
    combo->setCurrentIndex(1);
    EXPECT_EQ(fields.choose(), desk);
    port->setValue(5001);
    combo->setCurrentIndex(0);
    EXPECT_EQ(fields.host_infos(), (std::vector<HostInfo>{bench, {"desk", 5001}}));
}

TEST_F(HostFieldsTest, TypingANewHostKeepsThePreviousOne) {
    combo->setEditText("lab");
    secret->clear();
    QTest::keyClicks(secret, "other");
    EXPECT_EQ(fields.host_infos().front(), bench);

    const HostInfo lab = fields.choose();
    EXPECT_EQ(lab, (HostInfo{"lab", 4223, true, "other", true}));
    fields.move_to_front(lab);
    EXPECT_EQ(fields.host_infos(), (std::vector<HostInfo>{lab, bench, desk}));
    EXPECT_EQ(combo->currentIndex(), 0);
}

TEST_F(HostFieldsTest, TypingAKnownHostSelectsItsOptions) {
    combo->setEditText("desk");
    EXPECT_EQ(fields.choose(), desk);
    fields.move_to_front(desk);
    EXPECT_EQ(fields.host_infos(), (std::vector<HostInfo>{desk, bench}));
    EXPECT_EQ(fields.choose(), desk);
}

TEST_F(HostFieldsTest, TheSelectedOneOfTwoRowsWithTheSameHostIsUsed) {
    const HostInfo other{"desk", 5001};
    HostFields fields{{bench, desk, other}};
    fields.findChild<QComboBox *>()->setCurrentIndex(2);
    EXPECT_EQ(fields.choose(), other);
    fields.move_to_front(other);
    EXPECT_EQ(fields.host_infos(), (std::vector<HostInfo>{other, bench, desk}));
}

TEST_F(HostFieldsTest, TypedHostsAreNotCompleted) {
    fields.show();
    fields.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&fields));
    combo->setFocus();
    combo->lineEdit()->clear();
    QTest::keyClicks(combo->lineEdit(), "des");
    EXPECT_EQ(fields.choose().host, "des");
}

TEST_F(HostFieldsTest, TheEleventhHostDropsTheOldest) {
    for (int i = 0; i < 12; ++i)
        fields.move_to_front({QString("host%1").arg(i)});
    EXPECT_EQ(fields.host_infos().size(), 10u);
    EXPECT_EQ(combo->count(), 10);
    EXPECT_EQ(fields.host_infos().back().host, "host2");
}

TEST_F(HostFieldsTest, ReturnConnects) {
    QSignalSpy returns(&fields, &HostFields::return_pressed);
    for (QWidget *field : std::initializer_list<QWidget *>{combo, port, secret})
        QTest::keyClick(field, Qt::Key_Enter);
    EXPECT_EQ(returns.size(), 3);
}
