#pragma once

#include <QSlider>
#include <QWidget>

class QSpinBox;

// A slider with two handles, for a range. Only the mouse moves them, not keys or the wheel.
class QxtSpanSlider : public QSlider {
    Q_OBJECT
    Q_PROPERTY(int lowerValue READ lowerValue WRITE setLowerValue)
    Q_PROPERTY(int upperValue READ upperValue WRITE setUpperValue)
    Q_PROPERTY(int lowerPosition READ lowerPosition WRITE setLowerPosition)
    Q_PROPERTY(int upperPosition READ upperPosition WRITE setUpperPosition)
    Q_PROPERTY(HandleMovementMode handleMovementMode READ handleMovementMode WRITE setHandleMovementMode)
    Q_PROPERTY(QColor gradientLeftColor READ gradientLeftColor WRITE setGradientLeftColor)
    Q_PROPERTY(QColor gradientRightColor READ gradientRightColor WRITE setGradientRightColor)

public:
    enum SpanHandle { NoHandle, LowerHandle, UpperHandle };
    enum HandleMovementMode {
        FreeMovement,  // handles can pass each other, and then swap their roles
        NoCrossing,    // a handle stops at the other one
        NoOverlapping, // a handle stops one step before the other one
    };
    Q_ENUM(HandleMovementMode)

    explicit QxtSpanSlider(QWidget *parent = nullptr);

    int lowerValue() const { return std::min(lower_, upper_); }
    int upperValue() const { return std::max(lower_, upper_); }
    void setLowerValue(int value) { setSpan(value, upper_); }
    void setUpperValue(int value) { setSpan(lower_, value); }
    void setSpan(int one, int other); // in any order

    // Positions at which the handles are drawn. Without tracking, the values follow when the mouse button is released.
    int lowerPosition() const { return lower_position_; }
    int upperPosition() const { return upper_position_; }
    void setLowerPosition(int position);
    void setUpperPosition(int position);

    HandleMovementMode handleMovementMode() const { return movement_; }
    void setHandleMovementMode(HandleMovementMode mode) { movement_ = mode; }

    QColor gradientLeftColor() const { return gradient_left_; }
    QColor gradientRightColor() const { return gradient_right_; }
    void setGradientLeftColor(const QColor &color);
    void setGradientRightColor(const QColor &color);
    void setColorOutsideRange(const QColor &color) { outside_ = color; }

    void swapControls(); // swaps the roles of the handles, but not their positions

signals:
    void spanChanged(int lower, int upper);
    void lowerPositionChanged(int position); // like the next signal, only emitted while dragging
    void upperPositionChanged(int position);
    void sliderPressed(SpanHandle handle);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void sliderChange(SliderChange change) override;

private:
    int pick(const QPoint &point) const { return orientation() == Qt::Horizontal ? point.x() : point.y(); }
    QStyleOptionSlider get_option(int position) const;
    QRect get_handle(int position) const;
    int get_value_at(int pixel) const;
    void set_position(int &position, int value, void (QxtSpanSlider::*changed)(int));
    void move_to(int value);
    void commit() { setSpan(lower_position_, upper_position_); }

    int lower_ = 0, upper_ = 0; // swapped for a moment while one handle passes the other
    int lower_position_ = 0, upper_position_ = 0;
    SpanHandle pressed_ = NoHandle, last_pressed_ = NoHandle; // last_pressed_ is painted on top
    int value_when_pressed_ = 0, offset_ = 0;                 // offset_: of the mouse from the handle's edge
    bool first_movement_ = false;                             // decides which of two handles at the same position moves
    HandleMovementMode movement_ = FreeMovement;
    QColor gradient_left_, gradient_right_, outside_ = Qt::black;
};

// A QxtSpanSlider with a spin box on each side. When editing ends, the lower box always gets the smaller number.
class widgetSpinBoxSpanSlider : public QWidget {
    Q_OBJECT

public:
    explicit widgetSpinBoxSpanSlider(QWidget *parent = nullptr);
    ~widgetSpinBoxSpanSlider() override;

    void set_range(int minimum, int maximum);

    QSpinBox *const sbox_lower;
    QxtSpanSlider *const span_slider; // holds the values
    QSpinBox *const sbox_upper;

private:
    void follow(QSpinBox *spin);
    void show_span();

    bool updating_ = false;
};
