#include "oxa/programs/wizard/download_page.h"

#include <filesystem>

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include "core/attempt.h"

namespace oxa {

namespace {

class Downloader final : public FileCopier {
public:
    Downloader(const Session &session, const QString &source_folder, const QString &target_folder)
        : session_(session), source_folder_(source_folder), target_folder_(target_folder) {}

    FileFacts begin(const Transfer &file) override {
        const QString path = source_folder_ + file.source;
        source_ = attempt("Could not open source file " + path + ": ", [&] { return File::open(session_, path); });
        // Checks the names, since they come from the board: ".." could lead to any file on this computer.
        attempt("Could not open target file " + full_target(file) + ": ", [&] {
            for (const QString &name : file.target.split('/')) {
                if (!is_file_name(name, ON_WINDOWS))
                    throw std::runtime_error("This computer does not allow this file name");
            }
        });
        const QString folder = QFileInfo(full_target(file)).path();
        attempt("Could not create target directory " + folder + ": ",
                [&] { std::filesystem::create_directories(folder.toStdU16String()); });
        const FileInfo info = source_->info();
        return {info.length, info.modification_time};
    }

    bool copy(const Transfer &file, bool replace, const Progress &progress) override {
        const QFileInfo target(full_target(file));
        if (!replace && (target.exists() || target.isSymLink()))
            return false;
        progress(0);
        download(*source_, full_target(file), progress);
        return true;
    }

    FileFacts existing(const Transfer &file) const override {
        const QFileInfo info(full_target(file));
        if (!info.exists())
            throw std::runtime_error("It is a symlink to a missing file");
        return {info.size(), info.lastModified().toSecsSinceEpoch()};
    }

    QString full_target(const Transfer &file) const override {
        return QDir::toNativeSeparators(QDir(target_folder_).filePath(file.target));
    }

private:
    const Session session_;
    const QString source_folder_, target_folder_;
    std::optional<File> source_;
};

} // namespace

ProgramPageDownload::ProgramPageDownload(const QString &kind, const QString &directory,
                                         const std::vector<Download> &downloads)
    : ProgramPageTransfer(
          {"Download", "in the download directory", "Could not get informarion for target file: %1", true}, ""),
      kind_(kind),
      directory_(directory),
      downloads_(downloads) {
    log("Going to download " + kind + " to " + directory);
}

void ProgramPageDownload::initializePage() {
    ProgramPageTransfer::initializePage();
    set_formatted_sub_title("Download " + kind_ + " of the {language} program [{name}].");
}

void ProgramPageDownload::start() {
    const QString folder = edited()->info.root_directory + (kind_ == "logs" ? "/log/" : "/bin/");
    run(1 + int(downloads_.size()) + 1, [=, downloads = downloads_, kind = kind_, directory = directory_,
                                         session = program_wizard().context.board.session](const TransferTask &task) {
        task.next_step("Downloading " + kind + "...", false);
        Downloader downloader(session, folder, directory);
        task.copy(downloads, downloader);
        task.finish("Download successful!");
    });
}

} // namespace oxa
