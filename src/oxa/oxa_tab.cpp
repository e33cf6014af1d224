#include "oxa/oxa_tab.h"

#include <QProxyStyle>
#include <QTabBar>

#include "plugin_system/messages.h"

namespace oxa {

namespace {

class NarrowTabs final : public QProxyStyle {
public:
    explicit NarrowTabs(QObject *parent) { setParent(parent); }

    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override {
        const int usual = QProxyStyle::pixelMetric(metric, option, widget);
        return metric == PM_TabBarTabHSpace ? std::min(usual, 10) : usual;
    }

    // Some styles make the tabs of short titles wider than necessary.
    QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &contents,
                           const QWidget *widget) const override {
        return type == CT_TabBarTab ? contents : QProxyStyle::sizeFromContents(type, option, contents, widget);
    }
};

} // namespace

void show_failure(const Session &session, const QString &title, const QString &text, QWidget *parent) {
    if (!session.has_ended())
        show_error(title, text, parent);
}

void reduce_tab_padding(QTabWidget *pages) {
    pages->tabBar()->setStyle(new NarrowTabs(pages));
}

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
