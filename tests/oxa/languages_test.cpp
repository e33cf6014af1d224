#include "oxa/programs/program_texts.h"
#include "oxa/programs/version_probes.h"
#include "tests/support/print_qt.h"

#include <gtest/gtest.h>

using namespace oxa;

TEST(Languages, StartModeFollowsFromTheOptions) {
    const ProgramOptions web({{"language", "python"}, {"python.start_mode", "web_interface"}});
    const ProgramOptions unknown_mode({{"language", "java"}, {"java.start_mode", "jar"}});
    const ProgramOptions node({{"language", "javascript"}, {"javascript.flavor", "nodejs"}});
    const ProgramOptions browser({{"language", "javascript"}});
    EXPECT_TRUE(has_program_start_mode_web_interface(web));
    EXPECT_TRUE(has_program_start_mode_web_interface(browser));
    EXPECT_FALSE(has_program_start_mode_web_interface(node));
    EXPECT_FALSE(has_program_start_mode_web_interface(ProgramOptions()));
    EXPECT_STREQ(language_of(unknown_mode)->start_mode(unknown_mode).api_name, "main_class");
    for (const Language &language : all_languages())
        EXPECT_EQ(find_language(language.id), find_language(QString(language.api_name)));
}

TEST(Languages, SizesAndIdentifiers) {
    const std::pair<qint64, const char *> SIZES[] = {
        {0, "0 Bytes"}, {1023, "1023 Bytes"}, {1536, "1.5 kiB"}, {1048575, "1024.0 kiB"}, {10485760, "10.0 MiB"}};
    for (const auto &[bytes, text] : SIZES)
        EXPECT_EQ(get_file_display_size(bytes), text);
    for (const char *good : {"abc", "_a.b-c", "123"})
        EXPECT_TRUE(program_identifier_pattern().match(good).hasMatch()) << good;
    for (const char *bad : {"ab", "-abc", ".abc", "a/bc", "abc\n", "äbc"})
        EXPECT_FALSE(program_identifier_pattern().match(bad).hasMatch()) << bad;
}

TEST(VersionProbes, ParseTheOutputOfTheTools) {
    const struct {
        const char *name;
        ScriptResult result;
        QStringList versions;
    } CASES[] = {
        {"gcc", {0, "gcc (Debian 4.9.2-10) 4.9.2\nCopyright\n\ng++ (Debian 4.9.2-10) 4.9.3\n", ""}, {"4.9.2", "4.9.3"}},
        {"gcc", {0, "gcc (Debian 4.9.2-10) 4.9.2\n", ""}, {"", ""}},
        {"java",
         {0, "", "java version \"1.8.0\"\nJava(TM) SE Runtime Environment (build 1.8.0-b132)\n"},
         {"1.8.0-b132"}},
        {"octave", {0, "GNU Octave, version 3.8.2\n", ""}, {"3.8.2"}},
        {"perl", {0, "\nThis is perl 5, version 20, subversion 2 (v5.20.2) built for arm\n", ""}, {"5.20.2"}},
        {"python", {0, "Python 2.7.9\nPython 3.4.2\n", ""}, {"2.7.9", "3.4.2"}},
        {"python", {127, "Python 2.7.9\n", "not found"}, {"2.7", "3.x"}},
        {"shell",
         {0, "GNU bash, version 4.3.30(1)-release (arm-unknown-linux-gnueabihf)\n", ""},
         {"GNU bash, 4.3.30(1)-release"}},
    };
    for (const auto &[name, result, versions] : CASES) {
        const auto probe = std::ranges::find_if(version_probes(),
                                                [&, n = QString(name)](const auto &probe) { return probe.name == n; });
        QStringList read;
        for (const ExecutableVersion &version : probe->read(result))
            read += version.version;
        EXPECT_EQ(read, versions) << name;
    }
}
