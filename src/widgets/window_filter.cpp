#include "widgets/window_filter.h"

#include <algorithm>

#include <QEvent>
#include <QScreen>
#include <QStyle>
#include <QVBoxLayout>
#include <QVariant>

#include "widgets/scrolled_content.h"

namespace {

constexpr double USUAL_FONT_HEIGHT = 17; // in pixels; larger fonts enlarge the windows
constexpr const char *HAS_SIZE = "has_size";

QSize room_on_screen(const QWidget &window) {
    // There is no frame before the window is shown, so the title bar's height comes from the style.
    const int title_bar = window.style()->pixelMetric(QStyle::PM_TitleBarHeight);
    // The window has no position yet, either: it will open above its parent.
    const QWidget &place = window.parentWidget() ? *window.parentWidget() : window;
    return place.screen()->availableGeometry().size() - QSize(0, title_bar);
}

// Makes a window scroll if it is too large for the screen. Otherwise, its lowest buttons would be out of reach.
void scroll_if_too_large(QWidget &window) {
    const QSize least = window.minimumSizeHint().expandedTo(window.minimumSize());
    if (least.boundedTo(room_on_screen(window)) == least || !qobject_cast<QVBoxLayout *>(window.layout()))
        return;
    const int scroll_bar = window.style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    const QSize size = window.size().expandedTo(least) + QSize(scroll_bar, 0);
    add_scrolled_content(&window);
    window.setMinimumSize(0, 0);
    window.resize(size);
}

QSize suitable_size(const QWidget &window) {
    const double growth = std::max(1.0, window.fontMetrics().height() / USUAL_FONT_HEIGHT);
    // Where the content determines the size, the window has already grown with the font.
    const QSize smallest = window.minimumSize().expandedTo(window.minimumSizeHint());
    QSize size = window.size();
    if (window.testAttribute(Qt::WA_Resized) && size.width() > smallest.width())
        size.rwidth() *= growth;
    if (window.testAttribute(Qt::WA_Resized) && size.height() > smallest.height())
        size.rheight() *= growth;
    return size.boundedTo(room_on_screen(window));
}

} // namespace

WindowFilter::WindowFilter(QObject *watched) : QObject(watched) {
    watched->installEventFilter(this);
}

void WindowFilter::keep_size(QWidget *window) {
    window->setProperty(HAS_SIZE, true);
}

bool WindowFilter::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() != QEvent::Show || !watched->isWidgetType())
        return false;
    auto *window = static_cast<QWidget *>(watched);
    const bool has_frame = window->windowType() == Qt::Window || window->windowType() == Qt::Dialog;
    if (has_frame && !window->property(HAS_SIZE).toBool()) {
        keep_size(window);
        scroll_if_too_large(*window);
        window->resize(suitable_size(*window));
    }
    return false;
}
