#include "plugin_system/plugins/nfc/reader.h"

#include <QGroupBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTextEdit>
#include <QVBoxLayout>

#include "plugin_system/messages.h"
#include "plugin_system/plugins/nfc/module_state.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"
#include "widgets/value_control.h"

namespace nfc {

// Parses hexadecimal bytes such as "0x1F, 2a". Returns nothing if the text is invalid.
static std::optional<Bytes> parse_byte_list(const QString &text) {
    Bytes bytes;
    for (const QString &item : text.split(',')) {
        bool is_number;
        const uint value = item.trimmed().toUInt(&is_number, 16);
        if (!is_number || value > 0xff)
            return {};
        bytes.push_back(uint8_t(value));
    }
    return bytes;
}

Reader::Reader(PluginBase &tab, const QuorbletNFC &device) : tab_(tab), device_(device) {
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    add_tag_group(layout);
    auto *columns = new QHBoxLayout;
    add_read_group(columns);
    add_write_group(columns);
    layout->addLayout(columns);
    show_tag_type();
}

void Reader::add_tag_group(QBoxLayout *layout) {
    auto *group = named(new QGroupBox("Tag"), "Tag");
    tag_type_ = named(choice(TAG_TYPES), "Tag Type");
    file_ = choice_of_values({{"Capability Container (CC)", device_.READER_REQUEST_TYPE4_CAPABILITY_CONTAINER},
                              {"NFC Data Exchange Format (NDEF)", device_.READER_REQUEST_TYPE4_NDEF}});
    tag_ = new QLabel;
    tag_->setObjectName("label_tag");
    tag_->setTextFormat(Qt::RichText);
    tag_->setTextInteractionFlags(Qt::TextSelectableByMouse);
    auto *scan = named(new QPushButton("Scan for Tag"));

    auto *row = new QHBoxLayout;
    row->addWidget(tag_type_, 1);
    row->addWidget(scan, 1);
    QFormLayout *form = form_layout(group);
    form->addRow(row);
    add_row(form, "File Type:", file_);
    form->addRow(tag_);
    layout->addWidget(group);

    connect(scan, &QPushButton::clicked, this, &Reader::request_tag);
    connect(tag_type_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        show_tag_type();
        send([device = device_] { device.set_mode(device.MODE_READER); }); // makes the module forget the tag
    });
}

void Reader::add_read_group(QBoxLayout *layout) {
    read_group_ = named(new QGroupBox("Read"), "Read");
    auto *read = named(new QPushButton("Read"));
    result_ = new QTextEdit;
    result_->setObjectName("edit_result");
    result_->setAccessibleName("Result");
    result_->setReadOnly(true);
    result_->setFont(page_font());

    QFormLayout *form = form_layout(read_group_);
    read_page_ = add_row(form, "Start Page:", number(0, 255, 5));
    key_ = add_row(form, "Key:", new KeyRow);
    read_length_ = add_row(form, "Length:", number(1, 65535, 1));
    form->addRow(read);
    form->addRow(result_);
    layout->addWidget(read_group_, 1);
    connect(read, &QPushButton::clicked, this, &Reader::read_page);
}

void Reader::add_write_group(QBoxLayout *layout) {
    page_fields_ = new QWidget;
    QFormLayout *form = form_layout(page_fields_);
    form->setContentsMargins(0, 0, 0, 0);
    write_page_ = add_row(form, "Start Page:", number(0, 255, 5));
    data_.emplace(form);

    file_fields_ = new QWidget;
    auto *note = new QLabel("<b>Note:</b> Values must be entered as comma separated list of hexadecimal byte values.");
    note->setWordWrap(true);
    values_ = new QPlainTextEdit;
    values_->setObjectName("edit_values");
    values_->setAccessibleName("Values");
    auto *file_column = new QVBoxLayout(file_fields_);
    file_column->setContentsMargins(0, 0, 0, 0);
    file_column->addWidget(note);
    file_column->addWidget(values_);

    write_group_ = named(new QGroupBox("Write"), "Write");
    auto *write = named(new QPushButton("Write"));
    auto *column = new QVBoxLayout(write_group_);
    column->addWidget(page_fields_);
    column->addWidget(file_fields_);
    column->addWidget(write);
    column->addStretch();
    layout->addWidget(write_group_, 1);
    connect(write, &QPushButton::clicked, this, &Reader::write_page);
}

int Reader::tag_type() const {
    return tag_type_->currentData().toInt();
}

int Reader::file() const {
    return file_->currentData().toInt();
}

int Reader::page_size() const {
    switch (tag_type()) {
    case QuorbletNFC::TAG_TYPE_TYPE1:
        return 8;
    case QuorbletNFC::TAG_TYPE_TYPE2:
        return 4;
    default:
        return 16;
    }
}

void Reader::restart() {
    fill(tag_type_, device_.TAG_TYPE_MIFARE_CLASSIC);
    show_tag_type();
}

// Shows the fields for the selected tag type. They are disabled until a tag of this type is found.
void Reader::show_tag_type() {
    answers_ = std::make_unique<QObject>(); // drops pending answers about the previous tag
    tag_->clear();
    result_->clear();
    waiting_for_key_.reset();
    enable_pages(false);

    const bool has_files = tag_type() == device_.TAG_TYPE_TYPE4;
    data_->set(std::array<uint8_t, PageBytes::COUNT>{});
    data_->show_first(page_size());
    show_row(key_, tag_type() == device_.TAG_TYPE_MIFARE_CLASSIC);
    show_row(read_page_, !has_files);
    show_row(read_length_, has_files);
    show_row(file_, has_files);
    page_fields_->setVisible(!has_files);
    file_fields_->setVisible(has_files);
}

void Reader::enable_pages(bool enabled) {
    read_group_->setEnabled(enabled);
    write_group_->setEnabled(enabled);
}

void Reader::request_tag() {
    waiting_for_key_.reset();
    send([device = device_] { device.reader_request_tag_id(); });
}

void Reader::read_page() {
    last_read_ = read_page_->value();
    if (tag_type() == device_.TAG_TYPE_TYPE4)
        start_access({file(), read_length_->value(), {}});
    else
        start_access({*last_read_, page_size(), {}});
}

void Reader::write_page() {
    if (tag_type() != device_.TAG_TYPE_TYPE4) {
        const auto bytes = data_->get();
        return start_access({write_page_->value(), page_size(), Bytes(bytes.begin(), bytes.begin() + page_size())});
    }
    const QString text = values_->toPlainText();
    const std::optional<Bytes> bytes = parse_byte_list(text);
    if (bytes)
        start_access({file(), int(bytes->size()), bytes});
    else
        show_error(
            tab_.name() + " | Error",
            text.isEmpty()
                ? "Input is empty. Please provide a comma seperated list of hexadecimal numbers."
                : "Invalid input. Please verify that the input is a comma seperated list of hexadecimal numbers.");
}

void Reader::start_access(const PageAccess &access) {
    if (tag_type() != device_.TAG_TYPE_MIFARE_CLASSIC)
        return carry_out(access);
    waiting_for_key_ = access;
    send([device = device_, page = access.page, number = key_->number(), key = key_->key()] {
        device.reader_authenticate_mifare_classic_page(page, number, key);
    });
}

void Reader::carry_out(const PageAccess &access) {
    send([device = device_, access] {
        access.data ? device.reader_write_page(access.page, *access.data)
                    : device.reader_request_page(access.page, access.length);
    });
}

void Reader::state_changed(int state) {
    if (ModuleState(state).phase == ModuleState::FAILED)
        waiting_for_key_.reset();
    setEnabled(state > device_.READER_STATE_REQUEST_NDEF); // the highest of the busy states

    switch (state) {
    case QuorbletNFC::READER_STATE_INITIALIZATION: // the module has forgotten its tag
        enable_pages(false);
        [[fallthrough]];
    case QuorbletNFC::READER_STATE_REQUEST_TAG_ID:
        answers_ = std::make_unique<QObject>();
        tag_->clear();
        break;
    case QuorbletNFC::READER_STATE_REQUEST_TAG_ID_READY:
        read_tag();
        break;
    case QuorbletNFC::READER_STATE_AUTHENTICATE_MIFARE_CLASSIC_PAGE_READY:
        // If no access is waiting for the key, another program has requested the authentication.
        if (const auto access = std::exchange(waiting_for_key_, std::nullopt))
            carry_out(*access);
        break;
    case QuorbletNFC::READER_STATE_WRITE_PAGE_READY:
        if (tag_type() == device_.TAG_TYPE_TYPE4)
            request_tag(); // selects the tag again for the next file access
        break;
    case QuorbletNFC::READER_STATE_REQUEST_PAGE_READY:
        read_result();
        break;
    default:
        break;
    }
}

void Reader::read_tag() {
    enable_pages(false);
    tab_.queue_for(
        answers_.get(), [device = device_] { return device.reader_get_tag_id(); },
        [this](const auto &tag) { show_tag(tag); }, OnFailure::report);
}

void Reader::show_tag(const QuorbletNFC::ReaderGetTagID &tag) {
    if (tag.tag_type >= TAG_TYPES.size())
        tag_->setText("Found tag with unsupported ID");
    if (tag.tag_type != tag_type())
        return;
    tag_->setText(
        QString("Found %1 tag with ID <font color=\"%2\"><b>%3</b></font>")
            .arg(tag_type_->currentText().remove("NFC Forum "), readable_name("green"), spaced_hex(tag.tag_id)));
    enable_pages(true);
}

void Reader::read_result() {
    tab_.queue_for(
        answers_.get(), [device = device_] { return device.reader_read_page(); },
        [this, page = last_read_.value_or(read_page_->value())](const Bytes &data) { show_page(page, data); },
        OnFailure::report);
}

void Reader::show_page(int page, const Bytes &data) {
    write_page_->setValue(page);

    const bool is_file = tag_type() == device_.TAG_TYPE_TYPE4;
    const size_t size = is_file ? data.size() : std::min(data.size(), size_t(page_size()));
    QStringList bytes;
    for (size_t i = 0; i < size; ++i)
        bytes += "0x" + QString::number(data[i], 16);
    if (is_file) {
        result_->setHtml(bytes.join(", "));
        return request_tag();
    }
    result_->setHtml(QString("<b>Page %1:</b> ").arg(page) + bytes.join(' '));
    data_->set(std::span(data).first(size));
}

} // namespace nfc
