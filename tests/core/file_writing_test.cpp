#include "core/file_writing.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "tests/support/file_size_limit.h"

static QByteArray read_all(const QString &path) {
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    return file.readAll();
}

TEST(ReplaceFile, KeepsTheOldFileWhenTheDiskIsFull) {
    const QTemporaryDir directory;
    const QString path = directory.path() + "/file";
    ASSERT_EQ(replace_file(path, "old"), std::nullopt);
    for (const int size : {1500, 1'000'000}) { // small data could stay in a buffer, whose errors QSaveFile ignores
        const FileSizeLimit limit(1000);
        EXPECT_EQ(replace_file(path, QByteArray(size, 'x')), "File too large");
        EXPECT_EQ(read_all(path), "old");
    }
    EXPECT_EQ(replace_file(path, "new"), std::nullopt);
    EXPECT_EQ(read_all(path), "new");
    EXPECT_EQ(QDir(directory.path()).entryList(QDir::Files), QStringList("file")) << "nothing is left behind";
}
