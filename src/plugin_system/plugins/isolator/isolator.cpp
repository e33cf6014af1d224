#include "bindings/device_class.h"
#include "bindings/quorblet_isolator.h"
#include "core/inventory.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/parts/control_rows.h"
#include "widgets/fixed_size_label.h"
#include "widgets/value_row.h"

namespace isolator {

using Dev = QuorbletIsolator;

// Returns the name of a module, or an empty text if it has no tab.
static QString find_name(const QString &uid) {
    const auto info = inventory().get_device_info(uid);
    return info && info->plugin ? QString::fromStdString(get_device_display_name(info->device_identifier)) : QString();
}

static void build(ControlRows &rows, const Dev &device) {
    auto *values = new QWidget;
    QFormLayout *form = form_layout(values);
    QLabel *from_board = add_value_row(form, "Messages from Quorb to Quorblet:", "TBD");
    QLabel *from_module = add_value_row(form, "Messages from Quorblet to Quorb:", "TBD");
    QLabel *module = add_value_row(form, "Isolated Quorblet:", "TBD");
    const QString unnamed = "Open Quorblet";
    auto *open = named(new Growing<QPushButton>(unnamed), unnamed);
    open->setEnabled(false);
    form->addRow(open);
    rows.tab.layout()->setAlignment(&rows, Qt::AlignHCenter);
    rows.add_row(values);

    const auto uid = std::make_shared<QString>(); // of the module that can be opened
    QObject::connect(open, &QPushButton::clicked, open, [uid] {
        if (MainWindowServices *window = get_main_window())
            window->show_plugin(*uid);
    });
    rows.tab.poll([device] { return device.get_statistics(); },
                  [=](const Dev::Statistics &statistics) {
                      from_board->setText(QString::number(statistics.messages_from_quorb));
                      from_module->setText(QString::number(statistics.messages_from_quorblet));
                      *uid = QString::fromStdString(statistics.connected_quorblet_uid);
                      const QString name = find_name(*uid);
                      module->setText(name.isEmpty() ? "Unknown Quorblet (Did you connect a Quorblet?)"
                                                     : "<b>" + name + "</b> with UID \"" + uid->toHtmlEscaped() + "\"");
                      open->setText(name.isEmpty() ? unnamed : "Open " + name);
                      open->setEnabled(!name.isEmpty());
                  },
                  200);
}

static const RegisterTab<ControlTab<Dev, build>> registered{"isolator"};

} // namespace isolator
