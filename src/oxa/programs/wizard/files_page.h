#pragma once

#include <QListWidget>
#include <QPushButton>

#include "oxa/programs/transfer.h"
#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

// Page for the files to be uploaded with a program.
class ProgramPageFiles final : public ProgramPage {
    Q_OBJECT

public:
    explicit ProgramPageFiles(const QString &title_prefix, const QString &last_directory = {});

    void initializePage() override;
    bool isComplete() const override;

    QStringList get_items() const; // as shown to the user
    std::vector<Upload> get_uploads() const;
    QStringList get_directories() const; // of the uploads' targets
    QString last_directory() const { return last_directory_; }

private:
    void add_files();
    void add_directory();
    void add_item(const QString &text, const QString &icon, const std::vector<Upload> &uploads);
    bool has_item(const QString &text) const;

    QListWidget *const files_;
    QString last_directory_;
};

} // namespace oxa
