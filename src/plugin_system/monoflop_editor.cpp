#include "monoflop_editor.h"

#include <QStackedWidget>

MonoflopEditor::MonoflopEditor(Monoflop &monoflop, const std::vector<Monoflop::Channel> &channels)
    : QObject(&monoflop),
      values(new QStackedWidget),
      times(new QStackedWidget),
      go(named(new QPushButton("Go"), "Go")),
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

void MonoflopEditor::select(std::optional<int> channel) {
    selected_ = channel;
    go->setEnabled(channel.has_value());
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
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->addStretch();
    const auto add = [layout](const QString &text, QWidget *control) {
        auto *label = new QLabel(text);
        label->setBuddy(control);
        layout->addWidget(label);
        layout->addWidget(control);
        layout->addSpacing(12);
    };
    auto *channel = named(new QComboBox, "Monoflop");
    add("Monoflop:", channel);
    add(value_label, editor.values);
    add("Time [ms]:", editor.times);
    layout->addWidget(editor.go);
    layout->addStretch();
    panel.add_row(row);

    QObject::connect(channel, qOverload<int>(&QComboBox::currentIndexChanged), &editor, [&editor, channel](int index) {
        editor.select(index < 0 ? std::optional<int>() : channel->itemData(index).toInt());
    });
    return channel;
}
