#include <gtest/gtest.h>

#include "oxa/board/script_runner.h"
#include "tests/oxa/board/board_client.h"
#include "tests/support/print_qt.h"

using namespace oxa;

TEST(Scripts, RestartAndEndTheBoard) {
    BoardClient client;
    for (const std::string command : {"bin/systemctl", "sbin/init", "sbin/halt"})
        client.board.write_file("/usr/" + command, "#!/bin/sh\necho " + command + " $* >>/var/log/calls\n", 0755);
    const ScriptRunner scripts(client.session);
    const struct {
        std::string image;
        QStringList arguments;
        std::string call; // of a command on the board
        QString error;
    } CASES[] = {{"1.14 (full)", {"1"}, "bin/systemctl reboot\n", ""},
                 {"1.14 (full)", {"2"}, "bin/systemctl poweroff\n", ""},
                 {"1.3 (full)", {"1"}, "sbin/init 6\n", ""},
                 {"1.3 (full)", {"2"}, "sbin/halt\n", ""},
                 {"1.14 (full)", {}, "", "Invalid number of arguments provided"},
                 {"1.14 (full)", {"3"}, "", "Unknown command"}};
    for (const auto &[image, arguments, call, error] : CASES) {
        client.board.write_file("/etc/qn_image_version", image);
        client.board.write_file("/var/log/calls", "");
        const ScriptResult result = scripts.execute("restart_reboot_shutdown_systemd", arguments);
        EXPECT_EQ(result.errors, error);
        EXPECT_EQ(result.exit_code, error.isEmpty() ? 0 : 1);
        EXPECT_TRUE(client.board.wait_for([&] { return client.board.read_file("/var/log/calls") == call; }))
            << call << client.board.read_file("/var/log/calls");
    }
}
