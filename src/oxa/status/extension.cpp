#include "oxa/status/extension.h"

#include <algorithm>
#include <utility>

#include <QLabel>
#include <QVBoxLayout>

#include "oxa/status/extension_pages.h"

namespace oxa {

OXATabExtension::OXATabExtension(const BoardContext &board)
    : OXATab(board), label_status_(new QLabel("Discovering Extensions...")), pages_(new QTabWidget) {
    label_status_->setObjectName("label_status");
    label_status_->setAlignment(Qt::AlignCenter);
    pages_->setObjectName("tab_widget");
    pages_->hide();
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(label_status_);
    layout->addWidget(pages_);
}

void OXATabExtension::extension_query_finished(const Configs &configs) {
    const int current = pages_->currentIndex();
    for (ExtensionPage *&page : page_of_)
        delete std::exchange(page, nullptr);
    for (size_t i = 0; i < configs.size(); ++i) {
        if (!configs[i])
            continue;
        page_of_[i] = make_extension_page(board, int(i), *configs[i]);
        connect(page_of_[i], &ExtensionPage::config_replaced, this, &OXATabExtension::config_replaced);
        pages_->addTab(page_of_[i], page_of_[i]->title);
        if (focused_)
            page_of_[i]->start_update_data();
    }
    pages_->setCurrentIndex(std::max(0, current));
    label_status_->setText("Could not find any Master Extensions on OXA Quorb stack.");
    label_status_->setVisible(pages_->count() == 0);
    pages_->setVisible(pages_->count() > 0);
}

void OXATabExtension::show_extension(int index) {
    if (index >= 0 && index < int(page_of_.size()) && page_of_[size_t(index)])
        pages_->setCurrentWidget(page_of_[size_t(index)]);
}

void OXATabExtension::tab_on_focus() {
    focused_ = true;
    for (ExtensionPage *page : page_of_) {
        if (page)
            page->start_update_data();
    }
}

void OXATabExtension::tab_off_focus() {
    focused_ = false;
    for (ExtensionPage *page : page_of_) {
        if (page)
            page->stop_update_data();
    }
}

} // namespace oxa
