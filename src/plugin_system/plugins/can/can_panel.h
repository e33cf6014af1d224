#pragma once

#include <QLineEdit>
#include <QTabWidget>

#include "plugin_system/parts/callback_switch.h"
#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/form_place.h"
#include "plugin_system/plugins/can/frame_history.h"
#include "widgets/spin_boxes.h"

class QTableView;

namespace can {

// Shows the frames read from a CAN bus and, below them, a form to write frames and pages with errors and settings.
class CANPanel : public QWidget {
public:
    CANPanel(PluginBase &tab, const std::vector<Column> &columns, const QString &history_file,
             const CallbackSwitch &frame_read_callback);

    PluginBase &tab;

    void add_frame(const Frame &frame) { history_->add(frame); }

    // Controls for writing a frame, except those for its identifier.
    struct FrameForm {
        QComboBox *type;
        QLineEdit *data;
        QSpinBox *length;
        QPushButton *write;

        void follow_type(const std::function<void(int type)> &adapt) const; // calls adapt now and for each change
    };
    FrameForm add_frame_form(const std::vector<Control> &identifiers);

    // Reads the errors every second. to_texts returns a text for each non-empty label; an empty label leaves a gap.
    template <class Read, class Texts> void add_error_log(const QStringList &labels, const Read &read, Texts to_texts) {
        tab.read_every(1000, read, [values = make_error_page(labels), to_texts](const auto &log) {
            const QStringList texts = to_texts(log);
            for (int i = 0; i < texts.size(); ++i)
                values[i]->setText(texts[i]);
        });
    }

    QWidget *add_page(const QString &title); // empty, to be filled with add_row()

private:
    QTableView *make_history_view(const std::vector<Column> &columns);
    QLayout *make_history_buttons();
    QList<QLabel *> make_error_page(const QStringList &labels);
    void save_history();

    FrameHistory *const history_;
    QPushButton *const save_history_;
    QString history_path_;
    QWidget *const frame_form_;
    QTabWidget *const pages_;
};

SpinBoxHex *hex_field(int maximum);

// Adds a row with the buttons to the end of the form.
void add_buttons(QWidget *form, const QList<QPushButton *> &buttons);

} // namespace can
