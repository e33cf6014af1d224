#include "main_window/info_bar.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QMenu>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

#include "core/device_info.h"
#include "plugin_system/comcu_plugin_base.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/tab_window.h"
#include "widgets/controls.h"
#include "widgets/scrolled_content.h"
#include "widgets/utilities.h"

namespace {

constexpr int GAP = 20;

// The first bar is always visible, "More" shows the others.
class InfoBar {
public:
    explicit InfoBar(QVBoxLayout *layout) : layout_(layout) {}

    QHBoxLayout *row(int index) {
        while (int(bars_.size()) <= index) {
            auto *bar = new QWidget;
            auto *widgets = new QHBoxLayout(bar);
            widgets->setContentsMargins({});
            if (!bars_.empty()) // no setVisible(): showing a bar without a parent opens a window
                bar->hide();
            bars_.push_back(bar);
            if (bars_.size() > 2) // the first two begin with properties of the device
                widgets->addStretch();
        }
        return static_cast<QHBoxLayout *>(bars_[index]->layout());
    }

    void add_button_more() {
        auto *more = new QPushButton("More");
        more->setObjectName("button_more");
        row(0)->addWidget(more);
        for (QWidget *bar : bars_) // only now, since the Tab key follows the order in which the window got its widgets
            layout_->addWidget(bar);
        const std::vector<QWidget *> hidden(bars_.begin() + 1, bars_.end());
        QObject::connect(more, &QPushButton::clicked, more, [more, hidden] {
            const bool show = more->text() == "More";
            more->setText(show ? "Less" : "More");
            for (QWidget *bar : hidden)
                bar->setVisible(show);
        });
    }

private:
    QVBoxLayout *layout_;
    std::vector<QWidget *> bars_;
};

QLabel *add_text(QHBoxLayout *row, const QString &title, const QString &text) {
    auto *label = named(new QLabel(text), title);
    label->setTextFormat(Qt::PlainText);
    row->addWidget(new QLabel(title));
    row->addWidget(label);
    return label;
}

// Adds a selector for the actions, or without a label, a check box for the first one.
void add_config(QHBoxLayout *row, const InfoBarEntry &entry) {
    if (entry.actions.isEmpty())
        return;
    if (entry.label.isEmpty()) {
        QAction *action = entry.actions.first();
        auto *check = named(new QCheckBox(action->text()));
        check->setChecked(action->isChecked());
        QObject::connect(check, &QCheckBox::clicked, action, [action](bool checked) {
            if (action->isChecked() != checked)
                action->trigger();
        });
        QObject::connect(action, &QAction::toggled, check, &QCheckBox::setChecked);
        row->addWidget(check);
        return;
    }

    auto *combo = named(new QComboBox, entry.label);
    for (int i = 0; i < entry.actions.size(); ++i) {
        combo->addItem(entry.actions[i]->text());
        QObject::connect(entry.actions[i], &QAction::triggered, combo, [combo, i] { combo->setCurrentIndex(i); });
    }
    QObject::connect(combo, qOverload<int>(&QComboBox::activated), combo,
                     [actions = entry.actions](int index) { actions[index]->trigger(); });
    auto *label = new QLabel(entry.label);
    label->setBuddy(combo);
    row->addWidget(label);
    row->addWidget(combo);
}

void add_action(QHBoxLayout *row, const InfoBarEntry &entry) {
    if (entry.actions.isEmpty())
        return;
    QAction *first = entry.actions.first();
    const QString text = entry.label.isEmpty() ? first->text() : entry.label;
    auto *button = named(new QPushButton(text));
    if (entry.label.isEmpty()) {
        QObject::connect(button, &QPushButton::clicked, first, &QAction::trigger);
    } else {
        auto *menu = new QMenu(button);
        menu->addActions(entry.actions);
        button->setMenu(menu);
    }
    row->addWidget(button);
}

class UpdateButton final : public QPushButton {
public:
    UpdateButton() : QPushButton("Update") {
        setObjectName("button_update");
        setIcon(normal_);
        hide();
    }

protected:
    void enterEvent(QEvent *) override { setIcon(hover_); }
    void leaveEvent(QEvent *) override { setIcon(normal_); }

private:
    const QIcon normal_ = load_pixmap("update-icon-normal.png"), hover_ = load_pixmap("update-icon-hover.png");
};

QPushButton *make_update_button(const std::shared_ptr<DeviceInfo> &info) {
    auto *button = new UpdateButton;
    QObject::connect(button, &QPushButton::clicked, button, [info] { open_update(*info); });
    return button;
}

QToolButton *make_parent_button(const QString &uid) {
    auto *button = new QToolButton;
    button->setObjectName("button_parent");
    button->setText(uid);
    QObject::connect(button, &QToolButton::clicked, button,
                     [button] { get_main_window()->show_plugin(button->text()); });
    return button;
}

} // namespace

TabWindow *create_tab_window(LongTabWidget *tab_widget, const std::shared_ptr<DeviceInfo> &info) {
    auto *tab_window = new TabWindow(tab_widget, info);
    PluginBase *plugin = info->plugin;
    auto *layout = new QVBoxLayout(add_scrolled_content(tab_window));
    auto *bars = new QVBoxLayout;
    layout->addLayout(bars);
    InfoBar info_bar(bars);

    QHBoxLayout *device = info_bar.row(0);
    add_text(device, "UID:", info->uid)->setTextInteractionFlags(Qt::TextSelectableByMouse);
    device->addSpacing(GAP);
    auto *version_name = new QLabel("Version:"), *version = new QLabel("Querying...");
    version->setObjectName("label_version");
    version->setTextFormat(Qt::PlainText);
    if (!plugin->has_custom_version(version_name, version)) {
        version_name->setText("FW Version:");
        version->setText(get_version_string(info->firmware_version_installed));
    }
    device->addWidget(version_name);
    device->addWidget(version);
    QPushButton *update = make_update_button(info);
    device->addWidget(update);
    device->addSpacing(GAP);
    auto *timeouts_title = new QLabel("Timeouts:"), *timeouts = new QLabel("0");
    timeouts->setObjectName("label_timeouts");
    for (QLabel *label : {timeouts_title, timeouts}) {
        label->setToolTip("Number of Timeout Errors");
        device->addWidget(label);
    }
    device->addSpacing(GAP);
    device->addStretch();

    QHBoxLayout *place = info_bar.row(1);
    QToolButton *parent = nullptr;
    if (info->connected_uid != "0") {
        parent = make_parent_button(info->connected_uid);
        place->addWidget(new QLabel("Connected to:"));
        place->addWidget(parent);
        place->addSpacing(GAP);
    }
    QLabel *position = add_text(place, "Position:", position_text(info->position));
    place->addStretch();

    plugin->info_bar = {timeouts_title, timeouts, version, position, parent, update};
    for (const InfoBarEntry &entry : plugin->get_configs())
        add_config(info_bar.row(entry.row), entry);
    for (const InfoBarEntry &entry : plugin->get_actions())
        add_action(info_bar.row(entry.row), entry);
    info_bar.add_button_more();

    layout->addWidget(make_line());
    if (auto *comcu = dynamic_cast<COMCUPluginBase *>(plugin)) {
        comcu->widget_bootloader = new COMCUBootloader(info);
        comcu->widget_bootloader->hide();
        layout->addWidget(comcu->widget_bootloader, 1);
    }
    layout->addWidget(plugin, 1);
    return tab_window;
}
