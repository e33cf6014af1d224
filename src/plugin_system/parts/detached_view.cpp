#include "plugin_system/parts/detached_view.h"

#include <utility>

#include <QVBoxLayout>

#include "core/version.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

class DetachedView::Window final : public QWidget {
public:
    explicit Window(DetachedView &owner) : owner_(owner) { setAttribute(Qt::WA_DeleteOnClose); }

protected:
    void closeEvent(QCloseEvent *event) override {
        owner_.closed();
        QWidget::closeEvent(event);
    }

private:
    DetachedView &owner_;
};

DetachedView::DetachedView(PluginBase &tab, const Options &options, std::function<QWidget *()> make_view)
    : QObject(&tab),
      tab_(tab),
      options_(options),
      make_view_(std::move(make_view)),
      button_(named(new QPushButton(options.button_text))) {
    connect(button_, &QPushButton::clicked, this, &DetachedView::open);
    connect(&tab, &PluginBase::started, this, [this] { set_running(true); });
    const auto is_left = [&tab] { return tab.plugin_state() == PluginBase::PLUGIN_STATE_STOPPED; };
    connect(&tab, &PluginBase::stopped, this, [this, is_left] {
        if (!is_left() || !window_)
            set_running(false);
    });
    connect(&tab, &PluginBase::paused, this, [this] { set_running(false); });
    connect(&tab, &PluginBase::resumed, this, [this, is_left] {
        if (is_left() && window_)
            set_running(true);
    });
    connect(&tab, &PluginBase::destroying, this, [this] {
        if (window_)
            window_->close();
    });
}

DetachedView::~DetachedView() {
    delete window_;
}

void DetachedView::open() {
    window_ = new Window(*this);
    window_->setWindowTitle(options_.window_title + " - Quorb Viewer " + QUORBV_VERSION);
    window_->setMinimumSize(options_.minimum_size);
    window_->resize(options_.size);
    view_ = make_view_();
    auto *layout = new QVBoxLayout(window_);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(view_);
    button_->setEnabled(false);
    window_->show();
}

void DetachedView::closed() {
    window_ = nullptr;
    view_ = nullptr;
    button_->setEnabled(true);
    if (tab_.plugin_state() == PluginBase::PLUGIN_STATE_STOPPED)
        set_running(false);
}

void DetachedView::set_running(bool running) {
    if (std::exchange(running_, running) == running)
        return;
    running ? emit started() : emit stopped();
}
