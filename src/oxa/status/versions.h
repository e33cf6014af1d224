#pragma once

#include <QStandardItemModel>
#include <QTreeView>

#include "oxa/oxa_tab.h"

namespace oxa {

// Versions of the software on the board: the first page lists daemons, image and bindings, the others the packages of
// each language.
class OXATabVersions final : public OXATab {
    Q_OBJECT

public:
    explicit OXATabVersions(const BoardContext &board);

    void tab_on_focus() override { update_page(); }
    void tab_off_focus() override {}

private:
    void add_page(const QString &title, const QString &name, bool sortable);
    void update_page();
    void update_main();
    void update_languages();
    void show_packages();

    QTabWidget *const tabs_;
    std::vector<QStandardItemModel *> models_; // by page
    bool main_updated_ = false;
    bool asking_versions_ = false, reading_packages_ = false;
    nlohmann::json packages_; // by language; null until read
};

} // namespace oxa
