#include <algorithm>
#include <functional>

#include <QRadioButton>

#include "bindings/quorblet_e_paper_296x128.h"
#include "core/latin1.h"
#include "plugin_system/parts/filled_row.h"
#include "plugin_system/parts/picture_reader.h"
#include "plugin_system/parts/question.h"
#include "widgets/latin1_edit.h"
#include "widgets/pixels.h"
#include "widgets/scribble_widget.h"

namespace e_paper_296x128 {

using Dev = QuorbletEPaper296x128;

constexpr int WIDTH = 296, HEIGHT = 128;

// The module stores a picture in two planes: one for black and white, one for its third colour. The canvas follows this
// picture, the paper shows it only after draw().
class EPaper296x128 final : public DeviceTab<Dev> {
public:
    EPaper296x128(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
        : DeviceTab(ipcon, std::move(info)),
          canvas_(new ScribbleWidget(WIDTH, HEIGHT, 2, Qt::white, Qt::black, {}, false)) {
        auto &rows = *new ControlRows(*this);
        layout()->setAlignment(&rows, Qt::AlignHCenter);
        add_text_controls(rows);
        rows.add_control(canvas_);
        rows.center_controls();
        add_color_controls(rows);
        draw_ = button("Draw on Display", [this] { draw(); });
        add_filled_row(rows, {draw_});
    }

private:
    void start() override { read_picture(); }

    void add_text_controls(ControlRows &rows) {
        auto *x = number(0, WIDTH - 1, 0);
        auto *y = number(0, HEIGHT - 1, 0);
        auto *font = choice({"6x8", "6x16", "6x24", "6x32", "12x16", "12x24", "12x32", "18x24", "18x32", "24x32"});
        text_color_ = choice({"Black", "White", "Red"});
        auto *orientation = choice({"Horizontal", "Vertical"});
        rows.add_control({"Position X:", x});
        rows.add_control({"Position Y:", y});
        rows.add_control({"Font Size:", font});
        rows.add_control({"Color:", text_color_});
        rows.add_control({"Orientation:", orientation});

        auto *text = latin1_edit(50);
        add_text_row(rows, text, button("Send", [=, this] {
                         change_picture(std::bind_front(&Dev::draw_text, device, x->value(), y->value(),
                                                        font->currentIndex(), text_color_->currentIndex(),
                                                        orientation->currentIndex(), latin1(text->text())));
                     }));
    }

    void add_color_controls(ControlRows &rows) {
        const auto add_color = [this](const QString &name, std::function<QColor()> get_color) {
            auto *radio = named(new QRadioButton(name));
            connect(radio, &QRadioButton::toggled, this, [this, get_color](bool checked) {
                if (checked)
                    canvas_->set_foreground_color(get_color());
            });
            return radio;
        };
        QRadioButton *black = add_color("Black", [] { return Qt::black; });
        QRadioButton *white = add_color("White", [] { return Qt::white; });
        draw_third_ = add_color("Red", [this] { return third_color(); });
        white->setChecked(true);
        add_filled_row(rows, {new QLabel("Draw Color (with left mouse button):"), black, white, draw_third_});

        const auto add_fill = [this](const QString &text, int color) {
            return button(text,
                          [this, color] { change_picture([device = device, color] { device.fill_display(color); }); });
        };
        fill_third_ = add_fill("Fill Red", Dev::COLOR_RED);
        add_filled_row(
            rows, {add_fill("Fill Black", Dev::COLOR_BLACK), add_fill("Fill White", Dev::COLOR_WHITE), fill_third_});
    }

    QColor third_color() const { return display_type_ == Dev::DISPLAY_TYPE_BLACK_WHITE_RED ? Qt::red : Qt::darkGray; }

    void show_display_type(int display_type) {
        display_type_ = display_type;
        const QString name = display_type == Dev::DISPLAY_TYPE_BLACK_WHITE_RED ? "Red" : "Grey";
        fill_third_->setText("Fill " + name);
        draw_third_->setText(name);
        text_color_->setItemText(Dev::COLOR_RED, name);
    }

    template <class F> void change_picture(F call) {
        queue(std::move(call), Ignore{}, OnFailure::report);
        read_picture();
    }

    void read_picture() {
        type_.ask([device = device] { return device.get_display_type(); },
                  [this](int type) { show_display_type(type); });

        allow_drawing(false);
        read_plane(&Dev::read_black_white, [this](const std::vector<bool> &white) {
            paint_pixels(canvas_->image(), white, Qt::white, Qt::black);
            canvas_->update();
            read_plane(&Dev::read_color, [this](const std::vector<bool> &colored) {
                paint_pixels(canvas_->image(), colored, third_color());
                canvas_->update();
                allow_drawing(true);
            });
        });
    }

    template <class Read> void read_plane(Read read, std::function<void(const std::vector<bool> &)> show) {
        picture_.read(
            {.width = WIDTH,
             .height = HEIGHT,
             .read = [device = device, read](int first, int last) { return (device.*read)(0, first, WIDTH - 1, last); },
             .on_read = std::move(show),
             .on_failure = [this] { allow_drawing(true); }});
    }

    // Drawing is disabled until the canvas shows the module's picture: reading it would overwrite what the user has
    // drawn, and sending the old canvas would undo a fill or a text.
    void allow_drawing(bool allowed) {
        forbid(canvas_, &picture_, !allowed);
        forbid(draw_, &picture_, !allowed);
    }

    void draw() {
        const std::vector<bool> white = find_pixels(canvas_->image(), Qt::white);
        const std::vector<bool> gray = find_pixels(canvas_->image(), Qt::darkGray);
        std::vector<bool> colored = find_pixels(canvas_->image(), Qt::red);
        std::transform(colored.begin(), colored.end(), gray.begin(), colored.begin(), std::logical_or<>());

        forbid(draw_, this, true);
        const auto finish = [this] { forbid(draw_, this, false); };
        queue_for(
            this,
            [device = device, white, colored] {
                device.write_black_white(0, 0, WIDTH - 1, HEIGHT - 1, white);
                device.write_color(0, 0, WIDTH - 1, HEIGHT - 1, colored);
                device.draw();
            },
            finish, OnFailure::report, finish);
    }

    ScribbleWidget *canvas_;
    QComboBox *text_color_;
    QRadioButton *draw_third_;
    QPushButton *fill_third_, *draw_;
    int display_type_ = Dev::DISPLAY_TYPE_BLACK_WHITE_RED;
    Question type_{*this};
    PictureReader picture_{*this};
};

static const RegisterTab<EPaper296x128> registered{"e_paper_296x128"};

} // namespace e_paper_296x128
