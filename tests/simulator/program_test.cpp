#include "bindings/ip_connection.h"
#include "bindings/quorblet_temperature_v2.h"
#include "tests/simulator/raw_client.h"

#include <QFile>
#include <QProcess>
#include <gtest/gtest.h>

namespace {

// Returns the next complete line, or an empty one if the program prints no more.
QByteArray read_line(QProcess &program, QProcess::ProcessChannel channel = QProcess::StandardError) {
    program.setReadChannel(channel);
    while (!program.canReadLine() && program.waitForReadyRead(10'000)) {
    }
    return program.readLine().trimmed();
}

// Returns the rest of the next line with this beginning.
QByteArray read_after(QProcess &program, const QByteArray &beginning) {
    for (;;) {
        const QByteArray line = read_line(program);
        if (line.isEmpty() || line.startsWith(beginning))
            return line.mid(beginning.size());
    }
}

TEST(SimulatorProgram, SimulatesDevicesAndTakesCommands) {
    QProcess program;
    program.start(QUORBD_SIMULATOR, {"--port", "0", "master", "temperature_v2"});
    auto command = [&](const char *line) {
        program.write(line);
        program.write("\n");
        return read_line(program, QProcess::StandardOutput);
    };

    QByteArray greeting = read_line(program);
    EXPECT_TRUE(greeting.startsWith("Simulating 2 devices on port ")) << greeting.toStdString();
    IPConnection connection;
    connection.connect("127.0.0.1", greeting.split(' ').last().toInt());
    EXPECT_EQ(command(R"({"command": "set", "uid": "a1", "function": "get_temperature", "value": 2500})"), "\"ok\"");
    EXPECT_EQ(QuorbletTemperatureV2("a1", connection).get_temperature(), 2500);
    EXPECT_EQ(command(R"({"command": "get", "uid": "a1", "function": "get_temperature"})"), "2500");
    EXPECT_EQ(command(R"({"command": "unplug", "uid": "b1"})"), R"({"error":"No device b1"})");

    connection.disconnect();
    program.terminate();
    program.waitForFinished();
}

TEST(SimulatorProgram, AddsABoardInItsBootloader) {
    QProcess program;
    program.start(QUORBD_SIMULATOR, {"--port", "0", "--samba-board", "SAM4S4C"});
    QFile port(read_after(program, "Path = "));
    ASSERT_TRUE(port.open(QFile::ReadWrite | QFile::Unbuffered)) << port.fileName().toStdString();
    port.write("T#");
    EXPECT_EQ(port.read(3), "\n\r>");
    program.terminate();
    program.waitForFinished();
}

TEST(SimulatorProgram, RemovesTheDiskOfABoard) {
    QProcess program;
    program.start(QUORBD_SIMULATOR, {"--port", "0", "oxa"});
    const QString disk = read_after(program, "The disk of OXA Quorb M1 is ");
    EXPECT_TRUE(QFile::exists(disk + "/etc/qn_image_version"));
    program.terminate();
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_FALSE(QFile::exists(disk));
}

TEST(SimulatorProgram, OffersUpdatesForItsDevices) {
    QProcess program;
    program.start(QUORBD_SIMULATOR, {"--port", "0", "--updates", "0", "temperature_v2"});
    const QString address = read_after(program, "DownloadServer = ");
    EXPECT_NO_THROW(RawClient(address.section(':', -1).toInt())) << address.toStdString();
    program.terminate();
    program.waitForFinished();
}

TEST(SimulatorProgram, ListsAllKinds) {
    for (const char *argument : {"--help", "no_such_kind"}) {
        QProcess program;
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.start(QUORBD_SIMULATOR, {"--port", "0", argument});
        ASSERT_TRUE(program.waitForFinished());
        const QByteArray output = program.readAll().simplified(); // the list of kinds may wrap anywhere
        for (const char *kind : {" accelerometer ", " temperature_v2 "})
            EXPECT_TRUE(output.contains(kind)) << output.toStdString();
    }
}

} // namespace
