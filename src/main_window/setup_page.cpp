#include "main_window/setup_page.h"

#include <QHBoxLayout>
#include <QVBoxLayout>

#include "main_window/device_tree.h"
#include "main_window/host_fields.h"
#include "widgets/controls.h"
#include "widgets/scrolled_content.h"

namespace {

// The label wraps, so that the column doesn't widen when it appears.
QLabel *make_count(const QString &name) {
    auto *count = new QLabel;
    count->setObjectName(name);
    count->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    count->setWordWrap(true);
    return count;
}

QLabel *make_notice(const QString &text) {
    auto *notice = new QLabel(text);
    notice->setAlignment(Qt::AlignCenter);
    notice->setWordWrap(true);
    return notice;
}

void show_count(QLabel *label, const QString &title, int count) {
    label->setText(title + QString::number(count));
    label->setVisible(count > 0);
}

} // namespace

SetupPage::SetupPage(std::vector<HostInfo> host_infos)
    : host_fields(new HostFields(std::move(host_infos))),
      tree_devices(new DeviceTree),
      page_not_connected_(
          make_notice("<h3>Quorb Viewer is not connected!</h3>Click the <strong>Connect</strong> button "
                      "above to establish the connection.")),
      page_auto_reconnect_(
          make_notice("<h3>Quorb Viewer lost the connection and tries to auto-reconnect!</h3>Click the "
                      "<strong>Abort</strong> button above if you want to abort the auto-reconnect "
                      "attempt.")),
      label_auto_reconnects_(make_count("label_auto_reconnects")),
      label_session_losts_(make_count("label_session_losts")) {
    setMinimumWidth(550);
    setAccessibleName("Setup"); // for screen readers, since it has the focus after a tab was removed
    button_connect->setObjectName("button_connect"); // its text changes
    button_connect->setAutoDefault(true);            // Return presses it, too
    ignore_double_clicks(button_connect);

    auto *left = new QVBoxLayout;
    left->addWidget(button_connect);
    left->addWidget(host_fields);
    left->addWidget(label_auto_reconnects_);
    left->addWidget(label_session_losts_);
    left->addStretch();
    for (QAbstractButton *option : std::initializer_list<QAbstractButton *>{
             check_fusion_gui_style, check_auto_search_for_updates, button_flashing, button_advanced,
             button_data_logger, button_health_monitor})
        left->addWidget(named(option));

    for (QWidget *page : {page_not_connected_, static_cast<QWidget *>(tree_devices), page_auto_reconnect_})
        pages_->addWidget(page);

    auto *layout = new QHBoxLayout(add_scrolled_content(this));
    layout->addLayout(left);
    layout->addWidget(pages_, 1);
    show_auto_reconnects(0);
    show_session_losts(0);
}

void SetupPage::show_state(Connection::State state) {
    switch (state) {
    case Connection::State::disconnected:
        button_connect->setText("Connect");
        pages_->setCurrentWidget(page_not_connected_);
        break;
    case Connection::State::connecting:
        button_connect->setText("Connecting...");
        break;
    case Connection::State::connected:
        button_connect->setText("Disconnect");
        pages_->setCurrentWidget(tree_devices);
        break;
    case Connection::State::pending:
        button_connect->setText("Abort Auto-Reconnect");
        pages_->setCurrentWidget(page_auto_reconnect_);
        break;
    }
    host_fields->set_editable(state == Connection::State::disconnected);
}

void SetupPage::show_auto_reconnects(int count) {
    show_count(label_auto_reconnects_, "Auto-Reconnect Count: ", count);
}

void SetupPage::show_session_losts(int count) {
    show_count(label_session_losts_, "OXA Quorb Session Loss Count: ", count);
}
