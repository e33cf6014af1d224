#include "bindings/ip_connection.h"
#include "bindings/quorblet_temperature_v2.h"

#include <QFile>
#include <QProcess>
#include <gtest/gtest.h>

namespace {

TEST(SimulatorProgram, SimulatesDevicesAndTakesCommands) {
    QProcess program;
    program.start(QUORBD_SIMULATOR, {"--port", "0", "master", "temperature_v2"});
    auto read_line = [&](QProcess::ProcessChannel channel) {
        program.setReadChannel(channel);
        while (!program.canReadLine() && program.waitForReadyRead(10'000)) {
        }
        return program.readLine().trimmed();
    };
    auto command = [&](const char *line) {
        program.write(line);
        program.write("\n");
        return read_line(QProcess::StandardOutput);
    };

    QByteArray greeting = read_line(QProcess::StandardError);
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
    program.setReadChannel(QProcess::StandardError);
    QByteArray line;
    while (!line.startsWith("Path = ") && (program.canReadLine() || program.waitForReadyRead(10'000)))
        line = program.readLine().trimmed();
    QFile port(line.mid(7));
    ASSERT_TRUE(port.open(QFile::ReadWrite | QFile::Unbuffered)) << line.toStdString();
    port.write("T#");
    EXPECT_EQ(port.read(3), "\n\r>");
    program.terminate();
    program.waitForFinished();
}

TEST(SimulatorProgram, RemovesTheDiskOfABoard) {
    QProcess program;
    program.start(QUORBD_SIMULATOR, {"--port", "0", "oxa"});
    program.setReadChannel(QProcess::StandardError);
    QByteArray line;
    while (!line.startsWith("The disk of OXA Quorb M1 is ") && (program.canReadLine() || program.waitForReadyRead()))
        line = program.readLine().trimmed();
    const QString disk = line.split(' ').last();
    EXPECT_TRUE(QFile::exists(disk + "/etc/qn_image_version"));
    program.terminate();
    EXPECT_TRUE(program.waitForFinished());
    EXPECT_FALSE(QFile::exists(disk));
}

TEST(SimulatorProgram, TellsWhichKindsThereAre) {
    for (const char *argument : {"--help", "no_such_kind"}) {
        QProcess program;
        program.setProcessChannelMode(QProcess::MergedChannels);
        program.start(QUORBD_SIMULATOR, {argument});
        ASSERT_TRUE(program.waitForFinished());
        const QByteArray output = program.readAll();
        for (const char *kind : {" accelerometer ", " temperature_v2 "})
            EXPECT_TRUE(output.contains(kind)) << output.toStdString();
    }
}

} // namespace
