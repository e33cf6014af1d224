#include "flashing/firmware_archive.h"

#include <gtest/gtest.h>

#include "simulator/zip_file.h"

TEST(FirmwareArchive, KeepsTheOrderOfItsMembers) {
    const std::vector<ArchiveMember> members =
        read_zip(zip_file({{"0x1000.bin", "second"}, {"0.bin", QByteArray(70000, 'x')}}));
    ASSERT_EQ(members.size(), 2);
    EXPECT_EQ(members[0].name, "0x1000.bin");
    EXPECT_EQ(members[0].data, "second");
    EXPECT_EQ(members[1].data, QByteArray(70000, 'x'));
}

TEST(FirmwareArchive, RejectsIncompleteArchives) {
    const QByteArray archive = zip_file({{"firmware.bin", QByteArray(5000, 'x')}});
    for (const QByteArray &file : {QByteArray(), QByteArray("plain text"), archive.chopped(30)})
        EXPECT_THROW(read_zip(file), std::runtime_error) << file.left(10).constData();
}

TEST(FirmwareArchive, LimitsTheUnpackedSize) {
    const QByteArray half(9 << 20, 0); // compresses to almost nothing
    EXPECT_EQ(read_zip(zip_file({{"0.bin", half}})).size(), 1);
    EXPECT_THROW(read_zip(zip_file({{"0.bin", half}, {"1.bin", half}})), std::runtime_error);
}
