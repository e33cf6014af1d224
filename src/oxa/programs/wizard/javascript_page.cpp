#include "oxa/programs/wizard/javascript_page.h"

namespace oxa {

static const QString BROWSER = "/bin/false"; // stands for client-side JavaScript, which isn't run on the board

ProgramPageJavaScript::ProgramPageJavaScript(const Language &language, const QString &title_prefix)
    : ProgramPageLanguage(DerivedPage(), language, title_prefix) {
    version_ = new QComboBox;
    version_->addItem("Fetching Node.js Versions...");
    version_->setEnabled(false);
    form_.add("JavaScript Flavor:", "label", version_, "combo_flavor");
    form_.add_help(
        "Server-side JavaScript is executed on the OXA Quorb, Client-side JavaScript should be embedded in a .html "
        "file and can be called from the Browser. There is no scheduling for Client-side JavaScript.",
        "label_version_help");
    add_start_modes();
    start_mode_widgets_ = {findChild<QLabel *>("label_start_mode"), start_mode_};
    add_advanced_options();
    finish_form();
    connect(version_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        update_ui_state();
        emit completeChanged();
    });
}

void ProgramPageJavaScript::initializePage() {
    version_->setEnabled(false);
    ProgramPageLanguage::initializePage();
}

void ProgramPageJavaScript::fill_versions(const ExecutableVersions::List &versions) {
    const ExecutableVersion node = versions.at(0);
    version_->clear();
    version_->addItem("Client-Side (Browser)", BROWSER);
    version_->addItem(QString("Server-Side (Node.js%1)").arg(node.version.isEmpty() ? "" : ' ' + node.version),
                      node.executable);
    if (edited())
        choose_executable(
            edited()->info.options.text("javascript.flavor") == "nodejs" ? edited()->info.command.executable : BROWSER);
    version_->setEnabled(true);
    update_ui_state();
    emit completeChanged();
}

bool ProgramPageJavaScript::is_browser() const {
    return version_->currentData() == BROWSER;
}

void ProgramPageJavaScript::update_ui_state() {
    ProgramPageLanguage::update_ui_state();
    const bool runs_on_board = version_->isEnabled() && !is_browser();
    show_all(start_mode_widgets_, runs_on_board);
    show_all(current_mode().widgets, runs_on_board);
    show_all(advanced_widgets_, runs_on_board);
    show_all(options_.widgets, runs_on_board && advanced_->isChecked());
}

bool ProgramPageJavaScript::isComplete() const {
    return is_browser() ? directory_check_->is_complete() : ProgramPageLanguage::isComplete();
}

std::optional<Command> ProgramPageJavaScript::command() const {
    if (is_browser())
        return {};
    std::optional<Command> command = ProgramPageLanguage::command();
    command->environment = QStringList{"NODE_PATH=/usr/local/lib/node_modules"};
    return command;
}

ProgramPageLanguage::Options ProgramPageJavaScript::options() const {
    Options options = ProgramPageLanguage::options();
    options.insert(options.begin(), {"javascript.flavor", is_browser() ? "browser" : "nodejs"});
    return options;
}

QString ProgramPageJavaScript::html_summary() const {
    return is_browser() ? summary_line(language_.version_title, version_->currentText())
                        : ProgramPageLanguage::html_summary();
}

} // namespace oxa
