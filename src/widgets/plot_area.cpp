#include "widgets/plot_area.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <QEvent>
#include <QPaintEvent>
#include <QPainter>
#include <QPainterPath>

namespace {

constexpr int CURVES_TO_SCALE = 8;
constexpr double CURVE_THICKNESS = 1.01; // up to 1, Qt draws smooth lines in pieces, and flat ones look dotted
constexpr double CURVE_Y_OFFSET_COMPENSATION = 0.5, CURVE_HEIGHT_COMPENSATION = 1.0; // lines run through pixel centres

} // namespace

CurveArea::CurveArea(const PlotCurves &curves, const std::vector<CurveConfig> &configs, const PlotOptions &options,
                     QWidget *parent)
    : QWidget(parent), curves_(curves), canvas_color_(options.canvas_color), x_diff_(options.x_diff) {
    for (const CurveConfig &config : configs)
        colors_.push_back(config.color);
    setAttribute(Qt::WA_OpaquePaintEvent);
}

bool CurveArea::set_value_left(double x) {
    if (x == value_left_)
        return false;
    value_left_ = x;
    update();
    return true;
}

void CurveArea::set_y_range(double min, double max) {
    y_min_ = min;
    y_max_ = max;
    update();
}

void CurveArea::repaint_from(double x) {
    // Always repaints the newest 1.5 s: curves without new values are extended there with a delay.
    const int strip = int(std::ceil(1.5 * width() / x_diff_));
    const int left = std::clamp(int(pixel_x(x)) - 1, 0, std::max(width() - strip, 0));
    update(left, 0, width() - left, height());
}

double CurveArea::pixel_y(double y) const {
    return height() - CURVE_Y_OFFSET_COMPENSATION -
           (y - y_min_) * (height() - CURVE_HEIGHT_COMPENSATION) / (y_max_ - y_min_);
}

void CurveArea::paintEvent(QPaintEvent *event) {
    QPainter painter(this);
    const QRect rect = event->rect();
    painter.fillRect(rect, canvas_color_);
    painter.setRenderHint(QPainter::Antialiasing);
    for (size_t i = 0; i < colors_.size(); ++i) {
        const auto &[points, visible, jump_pending] = curves_.curves()[i];
        if (!visible)
            continue;
        painter.setPen(QPen(colors_[i], CURVE_THICKNESS));
        auto point = std::ranges::partition_point(
            points, [&](const PlotCurves::Point &point) { return pixel_x(point.x) < rect.left() - 1; });
        if (point != points.begin())
            --point;
        QPainterPath path;
        for (; point != points.end(); ++point) {
            const QPointF pixel(pixel_x(point->x), pixel_y(point->y));
            if (point->jump || path.elementCount() == 0)
                path.moveTo(pixel);
            else
                path.lineTo(pixel);
            if (pixel.x() > rect.right() + 2)
                break;
        }
        painter.drawPath(path);
    }
}

Plot::Plot(const QString &y_scale_title_text, const std::vector<CurveConfig> &configs, const PlotOptions &options,
           QWidget *parent)
    : QWidget(parent),
      curves_(configs.size(), options),
      x_scale_(options),
      y_scale_(y_scale_title_text),
      curve_area_(new CurveArea(curves_, configs, options, this)),
      options_(options),
      canvas_margin_(options.curve_outer_border_visible ? 5 : 0) {
    x_scale_.set_font(font());
    y_scale_.set_font(font());
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
}

void Plot::add_point(size_t curve, double x, PlotValue y) {
    const auto &points = curves_.curves().at(curve).points;
    changed_from_ = std::min(changed_from_, points.empty() ? x : points.back().x);
    curves_.add_point(curve, x, y);
}

void Plot::refresh() {
    const double changed_from = std::exchange(changed_from_, std::numeric_limits<double>::infinity());
    const auto x_range = curves_.x_range();
    if (!x_range)
        return; // the axes keep their last ticks until there is data again

    if (!y_scale_fixed_)
        set_y_ticks(find_y_ticks(curves_.y_range().value_or(PlotCurves::Range{0, 0}), options_.y_resolution,
                                 curves_.has_integers()));
    const bool scrolled = curve_area_->set_value_left(
        options_.curve_start == PlotOptions::left ? std::floor(x_range->min) : x_range->max - options_.x_diff);
    if (scrolled && options_.x_scale_visible)
        update(0, height() - x_scale_.total_height(), width(), x_scale_.total_height());
    if (!scrolled && std::isfinite(changed_from))
        curve_area_->repaint_from(changed_from);
}

void Plot::set_data(size_t curve, std::span<const double> x, std::span<const double> y) {
    curves_.set_data(curve, x, y);
    curve_area_->update();
    refresh();
}

void Plot::set_visible(size_t curve, bool visible) {
    curves_.set_visible(curve, visible);
    curve_area_->update();
    refresh();
}

void Plot::clear() {
    curves_.clear();
    if (curve_area_->set_value_left(0))
        update();
    curve_area_->update();
}

void Plot::set_x_scale(double step_size, int step_subdivision_count) {
    x_scale_.set_steps(step_size, step_subdivision_count);
    update();
}

void Plot::set_fixed_y_scale(const TickConfig &ticks) {
    y_scale_fixed_ = true;
    set_y_ticks(ticks);
}

void Plot::set_y_ticks(const TickConfig &ticks) {
    if (ticks == y_scale_.ticks())
        return;
    y_scale_.set_ticks(ticks);
    curve_area_->set_y_range(ticks.value_min, ticks.value_max);
    arrange();
    update(0, 0, y_scale_width_, height());
}

void Plot::add_y_scale_sibling(Plot *other) {
    y_scale_siblings_.push_back(other);
    connect(other, &Plot::total_width_changed, this, &Plot::arrange);
    arrange();
}

int Plot::legend_offset() const {
    return std::max(qRound(y_scale_.tick_label_height() / 2.0) - canvas_margin_, 0);
}

int Plot::space_above() const {
    return options_.y_scale_visible ? canvas_margin_ + legend_offset() : canvas_margin_;
}

int Plot::space_below() const {
    return options_.x_scale_visible ? x_scale_.total_height() + CURVES_TO_SCALE : space_above();
}

QSize Plot::minimumSizeHint() const {
    const int curve_height = options_.y_scale_visible ? y_scale_.minimum_height() : 0;
    return {0, space_above() + curve_height + space_below()};
}

void Plot::arrange() {
    const int m = canvas_margin_, top = space_above();
    const int curve_height = std::max(height() - top - space_below(), 0);

    const int own_width = options_.y_scale_visible ? y_scale_.total_width(curve_height) : 0;
    const bool own_width_changed = std::exchange(y_scale_own_width_, own_width) != own_width;
    y_scale_width_ = own_width;
    for (const Plot *sibling : y_scale_siblings_)
        if (sibling)
            y_scale_width_ = std::max(y_scale_width_, sibling->y_scale_own_width_);

    const int left = options_.y_scale_visible ? y_scale_width_ + CURVES_TO_SCALE : m;
    const QRect curves(left, top, std::max(width() - left - m, 0), curve_height);
    if (curves != curve_rect()) {
        curve_area_->setGeometry(curves);
        update();
    }
    if (own_width_changed)
        emit total_width_changed();
}

void Plot::paintEvent(QPaintEvent *event) {
    QPainter painter(this);
    const QRect curves = curve_rect();
    if (canvas_margin_ > 0) {
        const QRect canvas = curves.marginsAdded(QMargins() + canvas_margin_);
        painter.fillRect(canvas, QColor(190, 190, 190));
        painter.fillRect(canvas.marginsRemoved(QMargins() + 1), options_.canvas_color);
    }
    if (options_.x_scale_visible && event->rect().bottom() >= height() - x_scale_.total_height()) {
        painter.save();
        painter.translate(curves.left(), height() - x_scale_.total_height());
        x_scale_.paint(painter, curves.width(), curve_area_->value_left());
        painter.restore();
    }
    if (options_.y_scale_visible && event->rect().left() < y_scale_width_) {
        painter.translate(0, curves.top());
        y_scale_.paint(painter, y_scale_width_, curves.height());
    }
}

void Plot::resizeEvent(QResizeEvent *) {
    arrange();
}

void Plot::changeEvent(QEvent *event) {
    QWidget::changeEvent(event);
    if (event->type() != QEvent::FontChange)
        return;
    x_scale_.set_font(font());
    y_scale_.set_font(font());
    updateGeometry();
    arrange();
    update();
}
