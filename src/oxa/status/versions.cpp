#include "oxa/status/versions.h"

#include <QVBoxLayout>

#include "core/job.h"
#include "oxa/board/file.h"

namespace oxa {

namespace {

constexpr int VERSION_COLUMN = 1;
const QString COLLECTING = "Collecting data...";

struct LanguagePage {
    const char *title, *view, *key;
    bool sortable;
};

const LanguagePage LANGUAGES[] = {
    {"C/C++", "tree_c", "c", true},
    {"C#/VB.NET/Mono", "tree_csharp", "mono", true},
    {"Delphi/Lazarus", "tree_delphi", "delphi", false},
    {"Java", "tree_java", "java", true},
    {"JavaScript", "tree_javascript", "node", false},
    {"MATLAB/Octave", "tree_matlab", "matlab", false},
    {"Perl", "tree_perl", "perl", true},
    {"PHP", "tree_php", "php", true},
    {"Python", "tree_python", "python", true},
    {"Ruby", "tree_ruby", "ruby", true},
    {"Shell", "tree_shell", "shell", false},
};

// In the order in which the script prints their versions.
std::vector<QStringList> main_packages() {
    std::vector<QStringList> packages{
        {"Quorb Daemon", "Daemon that manages Quorbs/Quorblets"},
        {"OXA Quorb API Daemon", "Daemon that implements OXA Quorb API"},
        {"OXA Quorb Image", "SD card image of OXA Quorb"},
    };
    for (const QString language : {"C/C++", "C#/Mono", "Delphi/Lazarus", "Java", "JavaScript", "Octave", "Perl", "PHP",
                                   "Python", "Ruby", "Shell", "VB.NET"})
        packages.push_back({"Bindings " + language, "Quenlo bindings for " + language});
    return packages;
}

void append_package(QStandardItemModel *model, const QString &name, const QString &version,
                    const QString &description) {
    QList<QStandardItem *> row;
    for (const QString &text : {name, version, description}) {
        row.append(new QStandardItem(text));
        row.last()->setEditable(false);
    }
    model->appendRow(row);
}

} // namespace

OXATabVersions::OXATabVersions(const BoardContext &board) : OXATab(board), tabs_(new QTabWidget) {
    tabs_->setObjectName("tabs");
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(tabs_);

    add_page("Main", "tree_main", true);
    for (const QStringList &package : main_packages())
        append_package(models_[0], package[0], "Collecting Data...", package[1]);
    for (const LanguagePage &page : LANGUAGES) {
        add_page(page.title, page.view, page.sortable);
        append_package(models_.back(), COLLECTING, "", "");
    }
    connect(tabs_, &QTabWidget::currentChanged, this, &OXATabVersions::update_page);
}

void OXATabVersions::add_page(const QString &title, const QString &name, bool sortable) {
    auto *model = new QStandardItemModel(this);
    model->setHorizontalHeaderLabels({"Package", "Version", "Description"});
    auto *view = new QTreeView;
    view->setObjectName(name);
    view->setModel(model);
    view->setRootIsDecorated(false);
    view->setSelectionMode(QAbstractItemView::NoSelection);
    view->setColumnWidth(0, 220);
    view->setColumnWidth(VERSION_COLUMN, 100);
    view->setColumnWidth(2, 300);
    if (sortable) {
        view->setSortingEnabled(true);
        view->sortByColumn(-1, Qt::AscendingOrder); // the board's order, until the user selects another
    }
    tabs_->addTab(view, title);
    models_.push_back(model);
}

void OXATabVersions::update_page() {
    if (tabs_->currentIndex() == 0)
        update_main();
    else
        update_languages();
}

void OXATabVersions::update_main() {
    if (main_updated_ || std::exchange(asking_versions_, true))
        return;
    run_job(
        this, [scripts = board.scripts] { return scripts.run("versions_main"); },
        [this](const QString &output) {
            const QStringList versions = output.split('\n');
            asking_versions_ = false;
            const auto packages = main_packages();
            main_updated_ = versions.size() > int(packages.size()); // the output ends with a line break
            for (size_t i = 0; main_updated_ && i < packages.size(); ++i) {
                const auto items = models_[0]->findItems(packages[i][0]);
                models_[0]->item(items.first()->row(), VERSION_COLUMN)->setText(versions[int(i)]);
            }
        },
        [this] { asking_versions_ = false; }); // retried when the page is next shown
}

void OXATabVersions::update_languages() {
    if (!packages_.is_null())
        return show_packages();
    if (std::exchange(reading_packages_, true))
        return;
    run_job(
        this,
        [session = board.session] {
            return nlohmann::json::parse(read_text_file(session, "/etc/qn_installed_versions", 64000).toStdString());
        },
        [this](const nlohmann::json &packages) {
            reading_packages_ = false;
            packages_ = packages;
            show_packages();
        },
        [this] { reading_packages_ = false; });
}

void OXATabVersions::show_packages() {
    if (tabs_->currentIndex() == 0)
        return;
    try {
        std::vector<std::array<QString, 3>> packages;
        for (const auto &package : packages_.at(LANGUAGES[tabs_->currentIndex() - 1].key).at("packages")) {
            std::array<QString, 3> texts;
            for (size_t i = 0; i < texts.size(); ++i)
                texts[i] = QString::fromStdString(package.at(i));
            packages.push_back(texts);
        }
        QStandardItemModel *model = models_[size_t(tabs_->currentIndex())];
        model->removeRows(0, model->rowCount());
        for (const auto &[name, version, description] : packages)
            append_package(model, name, version, description);
    } catch (const nlohmann::json::exception &) { // this image has another format
    }
}

} // namespace oxa
