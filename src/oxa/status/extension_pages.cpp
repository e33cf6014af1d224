#include "oxa/status/extension_pages.h"

#include <algorithm>

#include <QLabel>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>
#include <QtEndian>

#include "core/job.h"
#include "oxa/board/file_changes.h"
#include "oxa/board/power.h"
#include "plugin_system/messages.h"
#include "plugin_system/parts/bus_fields.h"
#include "widgets/address_edit.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"

using namespace std::chrono_literals;

namespace oxa {

namespace {

enum ExtensionType { CHIBI = 1, RS485 = 2, WIFI = 3, ETHERNET = 4, WIFI_V2 = 5 };

const QString MESSAGE_TITLE = "Configuration";

// Restarts the daemon, and waits until it has rewritten the file with the extension's settings.
void restart_and_wait(const Session &session, const ScriptRunner &scripts, int position) {
    using State = std::pair<qint64, qint64>;
    const auto look = [&] {
        try {
            const FileInfo file = File::open(session, QString("/tmp/extension_position_%1.conf").arg(position)).info();
            return State(file.modification_time, file.length);
        } catch (const BoardError &) { // no such file
            return State();
        }
    };
    const State before = look();
    restart_daemon(scripts);
    State last = before;
    for (int tries = 0; tries < 30; ++tries) {
        const State now = look();
        if (now != State() && now != before && now == last) // unchanged since the last look, so it is complete
            return;
        last = now;
        session.wait(300ms, [] { return false; }, job_token());
        check_job();
    }
}

// Sends an image for the extension's EEPROM to the board. Restarts the daemon, which writes it there at its start.
template <class E>
void save_image(const BoardContext &board, int position, const QByteArray &image, ExtensionPage *page,
                QPushButton *button, E on_end) {
    const auto write = [session = board.session, scripts = board.scripts, image,
                        path = QString("/tmp/new_eeprom_extension_%1.conf").arg(position)] {
        try {
            write_file(session, scripts, path, image, 0555);
        } catch (const FileError &error) {
            throw std::runtime_error(error.step == QLatin1String("opening")
                                         ? "Could not open file on OXA Quorb"
                                         : std::string("Could not write file on OXA Quorb: ") + error.what());
        }
    };
    run_job(
        button, write,
        [page, button, session = board.session, scripts = board.scripts, position, on_end] {
            on_end();
            button->setText("Configuration saved. Quorb Viewer should reconnect now.");
            run_job(
                page, [=] { restart_and_wait(session, scripts, position); }, [page] { emit page->config_replaced(); },
                Ignore{});
            show_information(MESSAGE_TITLE, "Saved configuration successfully, restarting quorbd.");
        },
        [session = board.session, on_end](const Failure &failure) {
            on_end();
            show_failure(session, MESSAGE_TITLE, failure.text());
        });
}

QLabel *add_warning(QWidget *form, const QString &name, const QString &text) {
    auto *warning = new QLabel(text);
    warning->setObjectName(name);
    set_text_color(warning, "red");
    warning->setWordWrap(true);
    form_layout(form)->addRow("", warning);
    return warning;
}

class RS485Page final : public ExtensionPage {
public:
    RS485Page(const BoardContext &board, int position, const KeyValues &config);

    void start_update_data() override { crc_timer_.start(); }
    void stop_update_data() override { crc_timer_.stop(); }

private:
    void show_config(const KeyValues &config);
    void update_save_button();
    void save();
    QByteArray make_image() const; // throws std::invalid_argument with a text for the user
    void read_crc_errors();

    const BoardContext &board_;
    const int position_;
    const bus::RS485Fields fields_;
    QLabel *const speed_warning_, *const type_warning_;
    QPushButton *const save_button_;
    QLabel *crc_errors_;
    QTimer crc_timer_;
    bool reading_ = false, saving_ = false;
};

RS485Page::RS485Page(const BoardContext &board, int position, const KeyValues &config)
    : ExtensionPage("RS485"),
      board_(board),
      position_(position),
      fields_(this),
      speed_warning_(add_warning(this, "label_speed_warning",
                                 "Only the following speeds are supported: 500000, 250000, 166666, 125000, 100000, "
                                 "83333, 71428, 62500, 55555, 50000, 45454 and 41666 baud.")),
      type_warning_(add_warning(this, "label_type_warning", "Slave type is not yet supported.")),
      save_button_(new QPushButton) {
    save_button_->setObjectName("save_button");
    form_layout(this)->addRow(save_button_);
    crc_errors_ = add_row(this, "CRC Errors:", new QLabel("?"));
    show_config(config);

    connect(fields_.role, qOverload<int>(&QComboBox::currentIndexChanged), this, &RS485Page::update_save_button);
    connect(fields_.speed, qOverload<int>(&QSpinBox::valueChanged), this, &RS485Page::update_save_button);
    update_save_button();
    connect(save_button_, &QPushButton::clicked, this, &RS485Page::save);

    crc_timer_.setInterval(2000);
    connect(&crc_timer_, &QTimer::timeout, this, &RS485Page::read_crc_errors);
}

void RS485Page::show_config(const KeyValues &config) {
    const QString parity = config.value("parity");
    fields_.show_line(config.value("baudrate").toUInt(), parity == "e" || parity == "o" ? parity[0].toLatin1() : 'n',
                      config.value("stopbits").toInt());
    fields_.show_address(config.value("address").toInt());
    bus::SlaveList slaves;
    for (const QString &text : config.value("slave_address").split(',')) {
        if (const int address = text.toInt(); address > 0 && address <= 255)
            slaves.push_back(std::uint8_t(address));
    }
    fields_.slaves->set_slaves(slaves);
}

void RS485Page::update_save_button() {
    static constexpr int SPEEDS[] = {500000, 250000, 166666, 125000, 100000, 83333,
                                     71428,  62500,  55555,  50000,  45454,  41666};
    const bool has_speed = std::ranges::count(SPEEDS, fields_.speed->value()) > 0;
    const bool is_master = fields_.role->currentIndex() == bus::MASTER;
    speed_warning_->setVisible(!has_speed);
    type_warning_->setVisible(!is_master);
    save_button_->setEnabled(has_speed && is_master && !saving_);
    save_button_->setText(saving_ ? "Save RS485 Configuration (saving)" : "Save RS485 Configuration");
}

void RS485Page::save() {
    try {
        const QByteArray image = make_image();
        saving_ = true;
        update_save_button();
        save_image(board_, position_, image, this, save_button_, [this] {
            saving_ = false;
            update_save_button();
        });
    } catch (const std::invalid_argument &error) {
        show_error(MESSAGE_TITLE, error.what());
    }
}

QByteArray RS485Page::make_image() const {
    constexpr int HEADER = 2, SIZE = HEADER + 512; // the header is the address of the rest in the EEPROM
    constexpr int SLAVES = HEADER + 100, LINE = HEADER + 400;
    constexpr size_t MAX_SLAVES = 74; // followed by a 0

    bus::SlaveList slaves;
    try {
        slaves = fields_.slaves->slaves();
    } catch (const std::out_of_range &) {
        slaves = {0, 0};
    }
    if (!slaves.empty())
        slaves.pop_back();
    if (std::ranges::count(slaves, 0) > 0)
        throw std::invalid_argument("Slave addresses must be between 1 and 255.");
    if (slaves.size() > MAX_SLAVES)
        throw std::invalid_argument("There must not be more than 74 slave addresses.");

    QByteArray image(SIZE, '\0');
    const auto write = [&image](int offset, std::uint32_t value) { qToLittleEndian(value, image.data() + offset); };
    write(HEADER, RS485);
    for (size_t i = 0; i < slaves.size(); ++i)
        write(SLAVES + 4 * int(i), slaves[i]);
    write(LINE, std::uint32_t(fields_.speed->value()));
    image[LINE + 4] = fields_.selected_parity();
    image[LINE + 5] = char(fields_.stop_bits->value());
    return image;
}

void RS485Page::read_crc_errors() {
    if (std::exchange(reading_, true))
        return;
    run_job(
        this,
        [session = board_.session] { return read_text_file(session, "/tmp/extension_rs485_crc_error_count.conf"); },
        [this](const QString &text) {
            reading_ = false;
            bool is_integer = false;
            const qint64 errors =
                KeyValues::parse(text).value_or(KeyValues()).value("crc_errors").toLongLong(&is_integer);
            if (is_integer)
                crc_errors_->setText(QString::number(errors));
        },
        [this](const Failure &failure) {
            reading_ = false;
            const auto error = failure_as<FileError>(failure);
            if (error && error->step == QLatin1String("opening"))
                crc_errors_->setText("?");
        });
}

class EthernetPage final : public ExtensionPage {
public:
    EthernetPage(const BoardContext &board, int position, const KeyValues &config) : ExtensionPage("Ethernet") {
        auto *explanation = new QLabel(
            "<html><body><p>The Ethernet Extension is used as a normal network interface (&quot;qn0&quot;) by the "
            "underlying Linux system. You can configure the network in the Settings tab (including hostname, ports and "
            "all of the other configurations that the Ethernet Extension supports). The OXA Quorb does however use the "
            "MAC address from the Ethernet Extension itself.</p><p><b>Note:</b></p><p>The Ethernet Extension does have "
            "a unique MAC address by default. If it got lost there should be a small label on the bottom side of the "
            "RJ45 connnector, which can be set again here.</p></body></html>");
        explanation->setWordWrap(true);
        form_layout(this)->addRow(explanation);
        auto *address = add_row(this, "MAC Address:", new MacEdit);
        address->set_address(parse_address(config.value("mac")));
        auto *save = new QPushButton("Save MAC Address");
        save->setObjectName("ethernet_save");
        form_layout(this)->addRow(save);
        connect(save, &QPushButton::clicked, this, [this, &board, position, address, save] {
            QByteArray image("\x80\x00", 2); // address in the EEPROM
            for (const std::uint8_t byte : address->address())
                image.append(char(byte));
            save_image(board, position, image, this, save, Ignore{});
        });
    }

private:
    static MacEdit::Address parse_address(const QString &text) {
        MacEdit::Address address{};
        const QStringList bytes = text.split(':');
        for (int i = 0; i < std::min(bytes.size(), int(address.size())); ++i)
            address[size_t(i)] = std::uint8_t(bytes[i].toUShort(nullptr, 16));
        return address;
    }
};

class UnsupportedPage final : public ExtensionPage {
public:
    explicit UnsupportedPage(const QString &title) : ExtensionPage(title) {
        auto *label = new QLabel("The OXA Quorb does not support this extension.");
        label->setAlignment(Qt::AlignCenter);
        (new QVBoxLayout(this))->addWidget(label);
    }
};

} // namespace

ExtensionPage *make_extension_page(const BoardContext &board, int position, const KeyValues &config) {
    switch (config.value("type").toInt()) {
    case RS485:
        return new RS485Page(board, position, config);
    case ETHERNET:
        return new EthernetPage(board, position, config);
    case CHIBI:
        return new UnsupportedPage("Chibi Extension");
    case WIFI:
        return new UnsupportedPage("WIFI Extension");
    case WIFI_V2:
        return new UnsupportedPage("WIFI Extension 2.0");
    default:
        return new UnsupportedPage("Unknown Extension");
    }
}

} // namespace oxa
