#include "oxa/board/script_runner.h"

#include <gtest/gtest.h>

#include "tests/oxa/board/board_client.h"

using namespace oxa;

TEST(ScriptRunner, LeavesNothingBehindOnTheBoard) {
    BoardClient client;
    client.board.set_run("restart_quorbd.sh", {.output = "restarting"});
    const ScriptRunner scripts(client.session);
    EXPECT_EQ(scripts.run("restart_quorbd"), "restarting");
    const int references = client.board.references();
    for (int run = 0; run < 100; run++)
        scripts.run("restart_quorbd");
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.references() == references; }));
}
