#include "widgets/long_tab_widget.h"

#include <algorithm>
#include <array>
#include <utility>

#include <QHash>
#include <QPair>
#include <QStyle>
#include <QVariant>

namespace {

constexpr QSize BUTTON(16, 16);
constexpr int BUTTON_SPACE = 4; // between a button and the text

// Creates a tab's buttons when the tab comes into view. Stored as tab data, which is moved and removed with the tab.
struct WaitingButtons {
    std::array<LongTabWidget::MakeButton, 2> make; // by side

    int count() const { return bool(make[QTabBar::LeftSide]) + bool(make[QTabBar::RightSide]); }
};

class LongTabBar final : public QTabBar {
public:
    void set_button(int index, ButtonPosition side, const LongTabWidget::MakeButton &make);
    void show_new_tabs(bool show);

protected:
    QSize tabSizeHint(int index) const override;
    void tabInserted(int index) override;
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    // While the bar is hidden, all tabs count as visible.
    bool is_in_view(int index) const { return !isVisible() || rect().intersects(tabRect(index)); }
    void settle();

    mutable QHash<QPair<QString, int>, QSize> sizes_; // by text and number of buttons
    bool shows_new_tabs_ = true;
    bool is_outdated_ = false; // the number of waiting buttons has changed since the last layout
};

} // namespace

Q_DECLARE_METATYPE(WaitingButtons)

namespace {

void LongTabBar::set_button(int index, ButtonPosition side, const LongTabWidget::MakeButton &make) {
    auto waiting = tabData(index).value<WaitingButtons>();
    const int waited = waiting.count();
    QWidget *old = tabButton(index, side);
    const bool wait = make && !old && !is_in_view(index);
    waiting.make[side] = wait ? make : nullptr;
    if (wait || waited)
        setTabData(index, waiting.count() ? QVariant::fromValue(waiting) : QVariant());

    if (old || (make && !wait)) {
        setTabButton(index, side, make ? make() : nullptr);
        if (old)
            old->deleteLater();
    } else if (waiting.count() != waited) {
        is_outdated_ = true;
        update();
    }
}

QSize LongTabBar::tabSizeHint(int index) const {
    const QVariant data = tabData(index);
    const int waiting = data.isValid() ? static_cast<const WaitingButtons *>(data.constData())->count() : 0;
    const int present = bool(tabButton(index, LeftSide)) + bool(tabButton(index, RightSide));
    QSize &size = sizes_[{tabText(index), waiting + present}];
    if (size.isEmpty()) {
        size = QTabBar::tabSizeHint(index);
        if (waiting) {
            size.rwidth() += waiting * (BUTTON.width() + BUTTON_SPACE);
            size.setHeight(std::max(size.height(), BUTTON.height() + style()->pixelMetric(QStyle::PM_TabBarTabVSpace)));
        }
    }
    return size;
}

void LongTabBar::show_new_tabs(bool show) {
    if (std::exchange(shows_new_tabs_, show) == show || !show)
        return;
    for (int i = 0; i < count(); ++i)
        setTabVisible(i, true);
    updateGeometry();
}

void LongTabBar::tabInserted(int index) {
    if (!shows_new_tabs_)
        setTabVisible(index, false);
}

void LongTabBar::changeEvent(QEvent *event) {
    sizes_.clear(); // the font or style may have changed
    QTabBar::changeEvent(event);
}

// Every tab that comes into view is painted, so its buttons are created from here.
void LongTabBar::paintEvent(QPaintEvent *event) {
    QTabBar::paintEvent(event);
    QMetaObject::invokeMethod(this, [this] { settle(); }, Qt::QueuedConnection); // it may cause a repaint
}

void LongTabBar::settle() {
    if (std::exchange(is_outdated_, false))
        setElideMode(elideMode()); // only to lay out the tabs again
    for (int i = 0; i < count(); ++i) {
        const QVariant data = tabData(i);
        if (!data.isValid() || !is_in_view(i))
            continue;
        const auto waiting = data.value<WaitingButtons>();
        for (const ButtonPosition side : {LeftSide, RightSide}) {
            if (waiting.make[side])
                set_button(i, side, waiting.make[side]);
        }
    }
}

} // namespace

LongTabWidget::LongTabWidget() {
    auto *bar = new LongTabBar;
    bar->setDrawBase(tabBar()->drawBase());
    setTabBar(bar);
}

void LongTabWidget::set_tab_button(int index, QTabBar::ButtonPosition side, const MakeButton &make) {
    static_cast<LongTabBar *>(tabBar())->set_button(index, side, make);
}

void LongTabWidget::show_new_tabs(bool show) {
    static_cast<LongTabBar *>(tabBar())->show_new_tabs(show);
}
