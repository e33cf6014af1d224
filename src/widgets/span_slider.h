#pragma once

#include <QSlider>
#include <QWidget>

class QSpinBox;

// A slider with two handles, for a range. The mouse moves them; keys and the wheel don't.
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
        FreeMovement,  // a handle that passes the other takes its part
        NoCrossing,    // it stops at the other
        NoOverlapping, // it stops before the other
    };
    Q_ENUM(HandleMovementMode)

    explicit QxtSpanSlider(QWidget *parent = nullptr);

    int lowerValue() const { return std::min(lower_, upper_); }
    int upperValue() const { return std::max(lower_, upper_); }
    void setLowerValue(int value) { setSpan(value, upper_); }
    void setUpperValue(int value) { setSpan(lower_, value); }
    void setSpan(int one, int other); // in any order

    // Where the handles are drawn. Without tracking the values follow when the mouse lets go.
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

    void swapControls(); // each handle takes the other's part, and keeps its position

signals:
    void spanChanged(int lower, int upper);
    void lowerPositionChanged(int position); // both only while a handle is dragged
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

    int lower_ = 0, upper_ = 0; // the other way round for a moment, while one handle passes the other
    int lower_position_ = 0, upper_position_ = 0;
    SpanHandle pressed_ = NoHandle, last_pressed_ = NoHandle; // the last one is painted on top
    int value_when_pressed_ = 0, offset_ = 0;                 // of the mouse in the handle
    bool first_movement_ = false;                             // handles on each other: it is open which one moves
    HandleMovementMode movement_ = FreeMovement;
    QColor gradient_left_, gradient_right_, outside_ = Qt::black;
};

// The same with a spin box on each side. The lower box always gets the smaller number, when its user is done.
class widgetSpinBoxSpanSlider : public QWidget {
    Q_OBJECT

public:
    explicit widgetSpinBoxSpanSlider(QWidget *parent = nullptr);
    ~widgetSpinBoxSpanSlider() override;

    void set_range(int minimum, int maximum);

    QSpinBox *const sbox_lower;
    QxtSpanSlider *const span_slider; // has the values
    QSpinBox *const sbox_upper;

private:
    void follow(QSpinBox *spin);
    void show_span();

    bool updating_ = false;
};
