#include <array>

#include "bindings/quorblet_tilt.h"
#include "plugin_system/parts/control_rows.h"
#include "widgets/utilities.h"

namespace tilt {

struct State {
    QString text;
    QPixmap picture;
};

static void build(ControlRows &panel, const QuorbletTilt &device) {
    const auto make_state = [](const QString &text, const QString &picture) -> State {
        return {text, load_masked_pixmap("plugin_system/plugins/tilt/" + picture)};
    };
    static_assert(QuorbletTilt::TILT_STATE_CLOSED == 0 && QuorbletTilt::TILT_STATE_OPEN == 1 &&
                  QuorbletTilt::TILT_STATE_CLOSED_VIBRATING == 2);
    const std::array states = {make_state("Closed", "tilt_closed.bmp"), make_state("Open", "tilt_open.bmp"),
                               make_state("Closed Vibrating", "tilt_closed_vibrating.bmp")};

    auto *text = named(new QLabel, "State");
    auto *picture = named(new QLabel, "Picture");
    for (QLabel *label : {text, picture}) {
        label->setAlignment(Qt::AlignCenter);
        panel.add_row(label);
    }
    const auto show = [=](size_t state) {
        if (state >= states.size() || text->text() == states[state].text)
            return;
        text->setText(states[state].text);
        picture->setPixmap(states[state].picture);
    };
    show(QuorbletTilt::TILT_STATE_CLOSED);
    panel.tab.poll([device] { return device.get_tilt_state(); }, show, 25);
}

static const RegisterTab<ControlTab<QuorbletTilt, build>> registered{"tilt"};

} // namespace tilt
