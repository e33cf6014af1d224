#pragma once

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include "core/resources.h"
#include "simulator/download_server.h"

// During its lifetime, the program uses server instead of the manufacturer's, and the resources that the test writes.
// All other resources stay the same.
class MakerAddress {
public:
    explicit MakerAddress(const DownloadServer &server) {
        const QDir program(QFileInfo(get_program_path()).path());
        for (const QString &name : program.entryList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
            if (name != "addresses.ini")
                QFile::link(program.filePath(name), folder_.filePath(name));
        }
        const QByteArray address = QByteArray::fromStdString(server.address());
        write("addresses.ini",
              "[Addresses]\nSupport = help@maker\nDownloadServer = " + address + "\nPackages = " + address);
        set_resources_directory(folder_.path());
    }
    ~MakerAddress() { set_resources_directory(QFileInfo(get_program_path()).path()); }

    QString write(const QString &name, const QByteArray &content) const {
        QFile file(folder_.filePath(name));
        file.open(QFile::WriteOnly);
        file.write(content);
        return file.fileName();
    }

private:
    const QTemporaryDir folder_;
};
