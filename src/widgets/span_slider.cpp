#include "widgets/span_slider.h"

#include <QHBoxLayout>
#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QSpinBox>
#include <QStyleOptionSlider>
#include <QStylePainter>

QxtSpanSlider::QxtSpanSlider(QWidget *parent) : QSlider(Qt::Horizontal, parent) {
    gradient_left_ = gradient_right_ = palette().color(QPalette::Dark).lighter(110);
    setFocusPolicy(Qt::NoFocus);
    connect(this, &QSlider::sliderReleased, this, &QxtSpanSlider::commit);
}

void QxtSpanSlider::setSpan(int one, int other) {
    const int lower = qBound(minimum(), std::min(one, other), maximum());
    const int upper = qBound(minimum(), std::max(one, other), maximum());
    lower_position_ = lower;
    upper_position_ = upper;
    update();
    if (lower == lower_ && upper == upper_)
        return;
    lower_ = lower;
    upper_ = upper;
    emit spanChanged(lower, upper);
}

void QxtSpanSlider::setLowerPosition(int position) {
    set_position(lower_position_, position, &QxtSpanSlider::lowerPositionChanged);
}

void QxtSpanSlider::setUpperPosition(int position) {
    set_position(upper_position_, position, &QxtSpanSlider::upperPositionChanged);
}

void QxtSpanSlider::set_position(int &position, int value, void (QxtSpanSlider::*changed)(int)) {
    if (position == value)
        return;
    position = value;
    update();
    if (isSliderDown())
        emit(this->*changed)(value);
    if (hasTracking())
        commit();
}

void QxtSpanSlider::setGradientLeftColor(const QColor &color) {
    gradient_left_ = color;
    update();
}

void QxtSpanSlider::setGradientRightColor(const QColor &color) {
    gradient_right_ = color;
    update();
}

void QxtSpanSlider::swapControls() {
    std::swap(lower_, upper_);
    if (pressed_ != NoHandle)
        pressed_ = pressed_ == LowerHandle ? UpperHandle : LowerHandle;
    last_pressed_ = last_pressed_ == LowerHandle ? UpperHandle : LowerHandle;
}

void QxtSpanSlider::sliderChange(SliderChange change) {
    QSlider::sliderChange(change);
    if (change == SliderRangeChange)
        setSpan(lower_, upper_);
}

QStyleOptionSlider QxtSpanSlider::get_option(int position) const {
    QStyleOptionSlider option;
    initStyleOption(&option);
    option.sliderPosition = option.sliderValue = position;
    return option;
}

QRect QxtSpanSlider::get_handle(int position) const {
    const QStyleOptionSlider option = get_option(position);
    return style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
}

int QxtSpanSlider::get_value_at(int pixel) const {
    const QStyleOptionSlider option = get_option(minimum());
    const QRect groove = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderGroove, this);
    const QRect handle = get_handle(minimum());
    const bool horizontal = orientation() == Qt::Horizontal;
    const int first = pick(groove.topLeft());
    const int last = pick(groove.bottomRight()) - (horizontal ? handle.width() : handle.height()) + 1;
    return QStyle::sliderValueFromPosition(minimum(), maximum(), pixel - first, last - first, option.upsideDown);
}

void QxtSpanSlider::mousePressEvent(QMouseEvent *event) {
    if (minimum() == maximum() || event->buttons() != event->button()) {
        event->ignore();
        return;
    }
    event->accept();
    for (const SpanHandle handle : {UpperHandle, LowerHandle}) {
        const QRect rectangle = get_handle(handle == UpperHandle ? upper_position_ : lower_position_);
        if (!rectangle.contains(event->pos()))
            continue;
        pressed_ = last_pressed_ = handle;
        value_when_pressed_ = handle == UpperHandle ? upper_ : lower_;
        offset_ = pick(event->pos() - rectangle.topLeft());
        first_movement_ = true;
        setSliderDown(true);
        emit sliderPressed(handle);
        update();
        return;
    }
}

void QxtSpanSlider::mouseMoveEvent(QMouseEvent *event) {
    if (pressed_ == NoHandle) {
        event->ignore();
        return;
    }
    event->accept();
    const QStyleOptionSlider option = get_option(minimum());
    const int far = style()->pixelMetric(QStyle::PM_MaximumDragDistance, &option, this);
    const bool is_far = far >= 0 && !rect().adjusted(-far, -far, far, far).contains(event->pos());
    move_to(is_far ? value_when_pressed_ : get_value_at(pick(event->pos()) - offset_));
}

void QxtSpanSlider::move_to(int value) {
    if (first_movement_ && lower_ == upper_ && value < lower_)
        swapControls();
    first_movement_ = first_movement_ && lower_ == upper_ && value >= lower_;

    const int gap = movement_ == NoOverlapping ? 1 : 0;
    if (pressed_ == LowerHandle) {
        if (movement_ != FreeMovement)
            value = std::max(std::min(value, upper_ - gap), minimum());
        else if (value > upper_) {
            swapControls();
            lower_position_ = lower_; // the other handle's position, however far the mouse has jumped
            return setUpperPosition(value);
        }
        setLowerPosition(value);
    } else {
        if (movement_ != FreeMovement)
            value = std::min(std::max(value, lower_ + gap), maximum());
        else if (value < lower_) {
            swapControls();
            upper_position_ = upper_;
            return setLowerPosition(value);
        }
        setUpperPosition(value);
    }
}

void QxtSpanSlider::mouseReleaseEvent(QMouseEvent *event) {
    event->accept();
    setSliderDown(false);
    pressed_ = NoHandle;
    update();
}

void QxtSpanSlider::keyPressEvent(QKeyEvent *event) {
    event->ignore();
}

void QxtSpanSlider::wheelEvent(QWheelEvent *event) {
    event->ignore();
}

void QxtSpanSlider::paintEvent(QPaintEvent *) {
    QStylePainter painter(this);
    QStyleOptionSlider option = get_option(minimum()); // the groove itself shows no value
    for (const QStyle::SubControl part : {QStyle::SC_SliderTickmarks, QStyle::SC_SliderGroove}) {
        option.subControls = part;
        painter.drawComplexControl(QStyle::CC_Slider, option);
    }

    // Draws a bar of four pixels along the middle of the groove.
    const bool horizontal = orientation() == Qt::Horizontal;
    const QRect groove = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderGroove, this);
    const auto draw = [&](int begin, int end, const QBrush &brush) {
        const int middle = horizontal ? groove.center().y() : groove.center().x();
        painter.fillRect(
            horizontal ? QRect(begin, middle - 2, end - begin, 4) : QRect(middle - 2, begin, 4, end - begin), brush);
    };
    const auto [begin, end] =
        std::minmax({pick(get_handle(lower_position_).center()), pick(get_handle(upper_position_).center())});
    QLinearGradient gradient(horizontal ? QPoint(begin, 0) : QPoint(0, begin),
                             horizontal ? QPoint(end, 0) : QPoint(0, end));
    gradient.setColorAt(0, gradient_left_);
    gradient.setColorAt(1, gradient_right_);
    draw(pick(groove.topLeft()), begin, outside_);
    draw(begin, end, gradient);
    draw(end, pick(groove.bottomRight()), outside_);

    const bool lower_on_top = last_pressed_ == LowerHandle;
    for (const SpanHandle handle :
         {lower_on_top ? UpperHandle : LowerHandle, lower_on_top ? LowerHandle : UpperHandle}) {
        option = get_option(handle == LowerHandle ? lower_position_ : upper_position_);
        option.subControls = QStyle::SC_SliderHandle;
        if (handle == pressed_) {
            option.activeSubControls = QStyle::SC_SliderHandle;
            option.state |= QStyle::State_Sunken;
        }
        painter.drawComplexControl(QStyle::CC_Slider, option);
    }
}

widgetSpinBoxSpanSlider::widgetSpinBoxSpanSlider(QWidget *parent)
    : QWidget(parent), sbox_lower(new QSpinBox), span_slider(new QxtSpanSlider), sbox_upper(new QSpinBox) {
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(5, 5, 5, 5);
    layout->addWidget(sbox_lower);
    layout->addWidget(span_slider, 1);
    layout->addWidget(sbox_upper);
    follow(sbox_lower);
    follow(sbox_upper);
    connect(span_slider, &QxtSpanSlider::spanChanged, this, &widgetSpinBoxSpanSlider::show_span);
}

// Destroying a spin box that has the focus still emits editingFinished().
widgetSpinBoxSpanSlider::~widgetSpinBoxSpanSlider() {
    sbox_lower->disconnect(this);
    sbox_upper->disconnect(this);
}

void widgetSpinBoxSpanSlider::set_range(int minimum, int maximum) {
    for (QSpinBox *spin : {sbox_lower, sbox_upper})
        spin->setRange(minimum, maximum);
    span_slider->setRange(minimum, maximum);
}

// While the user types "90" into the upper box, it shows "9", which may be below the lower value. Therefore the numbers
// are only swapped when the user leaves the box.
void widgetSpinBoxSpanSlider::follow(QSpinBox *spin) {
    connect(spin, qOverload<int>(&QSpinBox::valueChanged), this, [this, spin] {
        if (updating_)
            return;
        {
            QScopedValueRollback updating(updating_, true);
            span_slider->setSpan(sbox_lower->value(), sbox_upper->value());
        }
        if (!spin->hasFocus())
            show_span();
    });
    connect(spin, &QSpinBox::editingFinished, this, &widgetSpinBoxSpanSlider::show_span);
}

void widgetSpinBoxSpanSlider::show_span() {
    if (updating_)
        return;
    QScopedValueRollback updating(updating_, true);
    sbox_lower->setValue(span_slider->lowerValue());
    sbox_upper->setValue(span_slider->upperValue());
}
