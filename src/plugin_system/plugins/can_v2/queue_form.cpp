#include "plugin_system/plugins/can_v2/queue_form.h"

#include <climits>
#include <stdexcept>

#include "plugin_system/messages.h"
#include "widgets/digit_groups.h"

namespace can_v2 {

constexpr int MAX_BUFFERS = 32, MAX_BACKLOG = 768;

// Negative sizes are for buffers of remote frames. Throws std::invalid_argument with a message for the user.
static std::vector<int8_t> parse_read_buffers(const QString &text, int write_buffer_size) {
    std::vector<int> sizes;
    for (const QString &size : text.split(',')) {
        bool is_number;
        sizes.push_back(size.toInt(&is_number));
        if (!is_number)
            throw std::invalid_argument("Read Buffer Sizes could not be parsed as comma-separated list of integers.");
    }
    if (sizes.size() > MAX_BUFFERS)
        throw std::invalid_argument("More than 32 Read Buffer Sizes specified.");
    int used = write_buffer_size;
    for (const int size : sizes) {
        if (size == 0)
            throw std::invalid_argument("Read Buffer Sizes cannot be 0.");
        if (size < -MAX_BUFFERS || size > MAX_BUFFERS)
            throw std::invalid_argument("Read Buffer Sizes must be in [-32..+32] range.");
        used += std::abs(size);
    }
    if (used > MAX_BUFFERS)
        throw std::invalid_argument("More than 32 buffers used in total.");
    return {sizes.begin(), sizes.end()};
}

QueueForm::QueueForm(can::CANPanel &panel, const QuorbletCANV2 &device)
    : QObject(&panel),
      write_buffer_size_(number(0, MAX_BUFFERS - 1, 0)),
      write_buffer_timeout_(number(-1, INT_MAX, 0)),
      write_backlog_size_(number(0, MAX_BACKLOG, 0)),
      read_buffer_sizes_(new QLineEdit),
      read_backlog_size_(number(0, MAX_BACKLOG, 0)),
      save_(new QPushButton("Save Queue Configuration")),
      queues_(new SettingsGroup<Configuration>(
          panel.tab, access(device, &QuorbletCANV2::get_queue_configuration, &QuorbletCANV2::set_queue_configuration),
          {})) {
    write_buffer_timeout_->setToolTip("< 0 (Single-Shot), = 0 (Infinite), > 0 (Milliseconds)");
    read_buffer_sizes_->setToolTip("Up to 32 comma-separated Read Buffer Sizes");
    QPushButton *reset = button("Reset", [this] { show_values({8, 0, 384, {16, -8}, 384}); });
    reset->setObjectName("button_reset_queue_configuration");
    QWidget *page = panel.add_page("Queues");
    add_row(page, "Write Buffer Size:", write_buffer_size_);
    add_row(page, "Write Buffer Timeout:", write_buffer_timeout_);
    add_row(page, "Write Backlog Size:", write_backlog_size_);
    add_row(page, "Read Buffer Sizes:", read_buffer_sizes_);
    add_row(page, "Read Backlog Size:", read_backlog_size_);
    can::add_buttons(page, {named(save_), reset});

    const std::vector<QWidget *> controls = {write_buffer_size_, write_buffer_timeout_, write_backlog_size_,
                                             read_buffer_sizes_, read_backlog_size_,    reset};
    for (QWidget *control : controls)
        forbid(control, queues_, true);
    save_->setEnabled(false);
    queues_->follow([=, this](const Configuration &configuration) {
        for (QWidget *control : controls)
            forbid(control, queues_, false);
        if (save_->isEnabled()) // keep the user's input until it is saved
            return;
        show_values(configuration);
        save_->setEnabled(false);
    });

    const auto enable_save = [this] { save_->setEnabled(true); };
    for (QSpinBox *spin : {write_buffer_size_, write_buffer_timeout_, write_backlog_size_, read_backlog_size_}) {
        on_change(spin, Report::each_step, this, enable_save);
        connect(spin->findChild<QLineEdit *>(), &QLineEdit::textEdited, this, enable_save); // from the first key
    }
    connect(read_buffer_sizes_, &QLineEdit::textChanged, this, enable_save);
    connect(save_, &QPushButton::clicked, this, &QueueForm::save);
}

QueueForm::Configuration QueueForm::get_entered() const {
    Configuration entered{uint8_t(write_buffer_size_->value()),
                          write_buffer_timeout_->value(),
                          uint16_t(write_backlog_size_->value()),
                          {},
                          uint16_t(read_backlog_size_->value())};
    if (const QString sizes = without_spaces(read_buffer_sizes_->text()); !sizes.isEmpty())
        entered.read_buffer_sizes = parse_read_buffers(sizes, entered.write_buffer_size);
    if (entered.write_backlog_size + entered.read_backlog_size > MAX_BACKLOG)
        throw std::invalid_argument("Backlog cannot be longer than 768 frames in total.");
    return entered;
}

void QueueForm::show_values(const Configuration &configuration) {
    QStringList sizes;
    for (const int size : configuration.read_buffer_sizes)
        sizes += QString::number(size);
    write_buffer_size_->setValue(configuration.write_buffer_size);
    write_buffer_timeout_->setValue(configuration.write_buffer_timeout);
    write_backlog_size_->setValue(configuration.write_backlog_size);
    read_buffer_sizes_->setText(sizes.join(','));
    read_backlog_size_->setValue(configuration.read_backlog_size);
}

void QueueForm::save() {
    try {
        const Configuration entered = get_entered();
        save_->setEnabled(false);
        queues_->edit([&](Configuration &configuration) { configuration = entered; });
        queues_->read(); // in case the device has rejected the values
    } catch (const std::invalid_argument &error) {
        show_error("Save Queue Configuration Error", error.what());
    }
}

} // namespace can_v2
