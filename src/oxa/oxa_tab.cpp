#include "oxa/oxa_tab.h"

namespace oxa {

FocusRouter::FocusRouter(QTabWidget *pages) : QObject(pages), pages_(pages) {
    connect(pages, &QTabWidget::currentChanged, this, &FocusRouter::update);
}

void FocusRouter::add_page(OXATab *page, const QString &title) {
    page->setObjectName("tab_" + QString(title).remove('/').remove(' ').toLower());
    pages_->addTab(page, title);
}

void FocusRouter::set_focus(bool focused) {
    focused_ = focused;
    update();
}

void FocusRouter::update() {
    QWidget *page = focused_ ? pages_->currentWidget() : nullptr;
    if (page == seen_)
        return;
    if (auto *left = dynamic_cast<OXATab *>(seen_.data()))
        left->tab_off_focus();
    seen_ = page;
    if (auto *entered = dynamic_cast<OXATab *>(page))
        entered->tab_on_focus();
}

} // namespace oxa
