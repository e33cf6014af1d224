#include "plugin_system/parts/monoflop_editor.h"

#include "plugin_system/parts/centered_row.h"

MonoflopEditor::MonoflopEditor(Monoflop &monoflop, const std::vector<Monoflop::Channel> &channels)
    : QObject(&monoflop),
      values(new QStackedWidget),
      times(new QStackedWidget),
      go(named(new QPushButton("Go"))),
      channels_(channels) {
    for (const Monoflop::Channel &channel : channels) {
        values->addWidget(channel.value);
        times->addWidget(channel.time);
    }
    for (QStackedWidget *stack : {values, times})
        stack->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    connect(go, &QPushButton::clicked, this, [this, &monoflop] { monoflop.trigger(*selected_); });
    select({});
}

void MonoflopEditor::select(std::optional<int> channel, bool is_output) {
    selected_ = channel;
    go->setEnabled(channel && is_output);
    for (const Monoflop::Channel &candidate : channels_) {
        if (candidate.number != channel)
            continue;
        values->setCurrentWidget(candidate.value);
        times->setCurrentWidget(candidate.time);
        values->setFocusProxy(candidate.value); // for the keyboard shortcuts of their labels
        times->setFocusProxy(candidate.time);
    }
}

QComboBox *add_monoflop_row(ControlRows &panel, MonoflopEditor &editor, const QString &value_label) {
    auto *channel = new QComboBox;
    auto *row = new CenteredRow(panel);
    row->add("Monoflop:", named(channel, "Monoflop"));
    row->add(value_label, editor.values);
    row->add("Time [ms]:", editor.times);
    row->add(editor.go);

    QObject::connect(channel, qOverload<int>(&QComboBox::currentIndexChanged), &editor, [&editor, channel](int index) {
        editor.select(index < 0 ? std::optional<int>() : channel->itemData(index).toInt());
    });
    return channel;
}
