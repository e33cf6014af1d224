#include "plugin_system/plugins/multi_touch/multi_touch_panel.h"

#include "widgets/utilities.h"

namespace multi_touch {

InputGrid::InputGrid() {
    auto *grid = new QGridLayout(this);
    for (size_t input = 0; input < lamps_.size(); ++input) {
        const bool is_electrode = input < 12;
        const QString name = is_electrode ? QString("Electrode %1").arg(input) : "Proximity";
        QLabel *lamp = lamps_[input] = new QLabel;
        lamp->setObjectName(control_name(lamp, name));
        lamp->setFixedSize(24, 24);
        QCheckBox *box = boxes_[input] = named(new QCheckBox(is_electrode ? "" : name), name);
        box->setAccessibleName(name);
        box->setChecked(true);

        const int column = int(input);
        const Qt::Alignment alignment = is_electrode ? Qt::AlignHCenter : Qt::AlignLeft; // above the box, not its text
        if (is_electrode)
            grid->addWidget(new QLabel(QString::number(input)), 0, column, alignment);
        grid->addWidget(lamp, 1, column, alignment);
        grid->addWidget(box, 2, column, alignment);
    }
    show_touched({});
}

void InputGrid::show_touched(const Inputs &touched) {
    for (size_t input = 0; input < lamps_.size(); ++input)
        set_style(lamps_[input],
                  touched[input] ? "QLabel { background-color : green; }" : "QLabel { background-color : black; }");
}

} // namespace multi_touch
