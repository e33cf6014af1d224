#include "oxa/board/config_text.h"

#include <gtest/gtest.h>

using namespace oxa;

TEST(KeyValues, ReadAndWriteLines) {
    auto values = KeyValues::parse("Type=2\n# a = b\n; c = d\n[section]\nlonely\nname : value = 1\nkey=50%\npass=a%%b");
    ASSERT_TRUE(values);
    EXPECT_EQ(values->to_text(), "type = 2\nname = value = 1\nkey = 50%\npass = a%%b\n\n");
    EXPECT_EQ(values->value("TYPE"), "2");
    EXPECT_EQ(values->value("nothing", "fallback"), "fallback");

    values->set("Type", "3");
    values->set("new", "");
    values->remove("NAME");
    EXPECT_EQ(values->to_text(), "type = 3\nkey = 50%\npass = a%%b\nnew = \n\n");
    EXPECT_EQ(KeyValues::parse(values->to_text())->to_text(), values->to_text());

    EXPECT_FALSE(KeyValues::parse("a=1\nA=2")) << "the same key";
    EXPECT_EQ(KeyValues::parse("")->to_text(), "\n");
    EXPECT_THROW(values->set("key", "1\nadmin = yes"), std::invalid_argument);
}

TEST(ConfigText, ReadsAndWritesSections) {
    auto config = ConfigText::parse("# comment\r\n[One]\r\na = 1\r\n  more\r\n\r\n[two]\r\nB: x = y ; no comment\r\n");
    ASSERT_TRUE(config);
    EXPECT_EQ(config->sections(), QStringList({"One", "two"}));
    EXPECT_EQ(config->find("One")->value("a"), "1\nmore");
    EXPECT_EQ(config->find("one"), nullptr);
    (*config)["three"].set("c", "3");
    EXPECT_EQ(config->to_text(), "[One]\na = 1\n\tmore\n\n[two]\nb = x = y ; no comment\n\n[three]\nc = 3\n\n");
    EXPECT_EQ(ConfigText::parse(config->to_text())->to_text(), config->to_text());

    for (const char *text : {"a = 1", "[a]\nb = 1\nB = 2", "[a]\n[a]", "[a]\nlonely", "[a]\n= 1"})
        EXPECT_FALSE(ConfigText::parse(text)) << text;
}
