#include "core/resources.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "core/version.h"

namespace {

// Replaces the program's resources by those in a temporary folder.
class Resources : public testing::Test {
protected:
    Resources() { set_resources_directory(directory.path()); }
    ~Resources() override { set_resources_directory(QFileInfo(get_program_path()).path()); }

    void write(const QString &name, const QByteArray &content) {
        QFile file(directory.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    QTemporaryDir directory;
};

} // namespace

TEST_F(Resources, MissingFilesAreReportedUnlessExpected) {
    testing::internal::CaptureStdout();
    EXPECT_FALSE(get_resources_path("pictures/none.png"));
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Resource not found: pictures/none.png\n");
    testing::internal::CaptureStdout();
    EXPECT_FALSE(get_resources_path("pictures/none.png", false));
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    write("some.png", "");
    EXPECT_EQ(get_resources_path("some.png"), directory.filePath("some.png"));
}

TEST_F(Resources, MarkerFilesNameTheBuild) {
    EXPECT_EQ(get_quorbv_full_version(), "2.4.20");
    EXPECT_EQ(get_package_type(), std::nullopt);
    write("snapshot", "12ab34f\n");
    write("package_type", "deb\n");
    EXPECT_EQ(get_quorbv_full_version(), "2.4.20+snapshot~12ab34f");
    EXPECT_EQ(get_package_type(), "deb");
    write("internal", " test 7 \n");
    EXPECT_EQ(get_quorbv_full_version(), "2.4.20+internal~test 7");
}
