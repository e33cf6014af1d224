#include "bindings/quorblet_nfc_rfid.h"

#include <QPlainTextEdit>
#include <QPushButton>

#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/nfc/module_state.h"
#include "plugin_system/plugins/nfc/tag_controls.h"
#include "widgets/controls.h"
#include "widgets/value_control.h"

namespace nfc_rfid {

using Page = std::array<uint8_t, nfc::PageBytes::COUNT>;

// Pages to read or write. The module always transfers 16 bytes, whatever the size of a page.
struct PageAccess {
    int page;
    QString range;            // as shown to the user: "5-8"
    std::optional<Page> data; // to write; nullopt to read
};

// The module reports the result of each request in a callback, and state_changed() then takes the next step.
class NFCRFID final : public DeviceTab<QuorbletNFCRFID> {
public:
    NFCRFID(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

private:
    int tag_type() const { return tag_type_->currentData().toInt(); }
    QString page_range() const;
    void show_page_range();
    void forget_tag();
    void enable_pages(bool enabled);

    void scan();
    void start_access(const PageAccess &access);
    void carry_out(const PageAccess &access);

    void state_changed(nfc::ModuleState state);
    void operation_failed(int operation);
    void operation_done(int operation);
    void show_tag(const QuorbletNFCRFID::TagID &tag);
    void show_page(int page, const Page &data);

    QComboBox *const tag_type_;
    QLabel *const tag_;
    QSpinBox *const start_page_;
    nfc::KeyRow *const key_;
    QPushButton *const read_, *const write_;
    QPlainTextEdit *const result_;
    std::optional<nfc::PageBytes> data_;

    std::optional<int> scanned_type_;
    std::optional<PageAccess> last_read_, last_write_;
    std::optional<PageAccess> waiting_for_key_; // starts when the tag has accepted the key
    std::unique_ptr<QObject> answers_;          // context of the reads from the present tag
};

static QPlainTextEdit *make_result_view() {
    auto *view = new QPlainTextEdit;
    view->setObjectName("edit_result");
    view->setAccessibleName("Result");
    view->setReadOnly(true);
    view->setUndoRedoEnabled(false);
    view->setMaximumHeight(100);
    view->document()->setDocumentMargin(0); // four lines have to fit
    view->setFont(nfc::page_font());
    return view;
}

NFCRFID::NFCRFID(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
    : DeviceTab(ipcon, std::move(info)),
      tag_type_(named(choice(nfc::TAG_TYPES.mid(0, 3)), "Tag Type")),
      tag_(new QLabel),
      start_page_(number(0, 255, 5)),
      key_(new nfc::KeyRow),
      read_(named(new QPushButton, "Read Page")),
      write_(named(new QPushButton, "Write Page")),
      result_(make_result_view()) {
    tag_->setObjectName("label_tag");
    tag_->setTextFormat(Qt::RichText);
    tag_->setTextInteractionFlags(Qt::TextSelectableByMouse);
    tag_->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto *scan = named(new QPushButton("Scan for Tag"));

    auto *form = new QFormLayout(this);
    auto *tag_row = new QHBoxLayout;
    tag_row->addWidget(tag_type_, 1);
    tag_row->addWidget(scan, 1);
    form->addRow(tag_row);
    form->addRow(tag_);
    add_row(form, "Start Page:", start_page_);
    add_row(form, "Key:", key_);
    form->addRow(read_);
    form->addRow(result_);
    data_.emplace(form);
    form->addRow(write_);
    form->addItem(new QSpacerItem(0, 0, QSizePolicy::Minimum, QSizePolicy::Expanding)); // keeps the rows together

    connect(tag_type_, qOverload<int>(&QComboBox::currentIndexChanged), this, &NFCRFID::forget_tag);
    connect(start_page_, qOverload<int>(&QSpinBox::valueChanged), this, &NFCRFID::show_page_range);
    connect(scan, &QPushButton::clicked, this, &NFCRFID::scan);
    connect(read_, &QPushButton::clicked, this, [this] {
        last_read_ = {start_page_->value(), page_range(), {}};
        start_access(*last_read_);
    });
    connect(write_, &QPushButton::clicked, this, [this] {
        last_write_ = {start_page_->value(), page_range(), data_->get()};
        start_access(*last_write_);
    });
    on_callback(device.CALLBACK_STATE_CHANGED, [this](int state, bool) { state_changed(state); });
    forget_tag();
}

QString NFCRFID::page_range() const {
    const int pages = tag_type() == device.TAG_TYPE_TYPE1 ? 2 : tag_type() == device.TAG_TYPE_TYPE2 ? 4 : 1;
    const int first = start_page_->value();
    return pages == 1 ? QString::number(first) : QString("%1-%2").arg(first).arg(first + pages - 1);
}

void NFCRFID::show_page_range() {
    read_->setText("Read Page " + page_range());
    write_->setText("Write Page " + page_range());
}

// Clears what was read, and disables the page controls until the next scan finds a tag of the selected type.
void NFCRFID::forget_tag() {
    answers_ = std::make_unique<QObject>(); // drops pending answers
    tag_->clear();
    result_->clear();
    show_row(key_, tag_type() == device.TAG_TYPE_MIFARE_CLASSIC);
    enable_pages(false);
    show_page_range();
}

void NFCRFID::enable_pages(bool enabled) {
    for (QWidget *widget : std::initializer_list<QWidget *>{start_page_, key_, read_, write_})
        widget->setEnabled(enabled);
    data_->set_enabled(enabled);
}

void NFCRFID::scan() {
    scanned_type_ = tag_type();
    waiting_for_key_.reset();
    queue([device = device, type = tag_type()] { device.request_tag_id(type); }, Ignore{}, OnFailure::report);
}

void NFCRFID::start_access(const PageAccess &access) {
    if (scanned_type_ != device.TAG_TYPE_MIFARE_CLASSIC)
        return carry_out(access);
    waiting_for_key_ = access;
    queue([device = device, page = access.page, number = key_->number(),
           key = key_->key()] { device.authenticate_mifare_classic_page(page, number, key); },
          Ignore{}, OnFailure::report);
}

void NFCRFID::carry_out(const PageAccess &access) {
    queue([device = device,
           access] { access.data ? device.write_page(access.page, *access.data) : device.request_page(access.page); },
          Ignore{}, OnFailure::report);
}

void NFCRFID::state_changed(nfc::ModuleState state) {
    if (state.phase == state.FAILED) {
        forget_tag();
        operation_failed(state.operation);
    } else if (state.phase == state.READY) {
        operation_done(state.operation);
    }
}

// All connected programs get the state callbacks, so these operations may have been requested by another one.

void NFCRFID::operation_failed(int operation) {
    const auto waiting = std::exchange(waiting_for_key_, std::nullopt);
    if (operation == device.STATE_REQUEST_TAG_ID)
        tag_->setText("Could not find " + tag_type_->currentText() + " tag");
    else if (operation == device.STATE_AUTHENTICATING_MIFARE_CLASSIC_PAGE && waiting)
        result_->setPlainText("Error: Could not authenticate page " + waiting->range);
    else if (operation == device.STATE_WRITE_PAGE && last_write_)
        result_->setPlainText("Error: Could not write page " + last_write_->range);
    else if (operation == device.STATE_REQUEST_PAGE && last_read_)
        result_->setPlainText("Error: Could not read page " + last_read_->range);
}

void NFCRFID::operation_done(int operation) {
    if (operation == device.STATE_REQUEST_TAG_ID) {
        queue_for(
            answers_.get(), [device = device] { return device.get_tag_id(); },
            [this](const auto &tag) { show_tag(tag); });
    } else if (operation == device.STATE_AUTHENTICATING_MIFARE_CLASSIC_PAGE) {
        if (const auto access = std::exchange(waiting_for_key_, std::nullopt))
            carry_out(*access);
    } else if (operation == device.STATE_REQUEST_PAGE && last_read_) {
        queue_for(
            answers_.get(), [device = device] { return device.get_page(); },
            [this, page = last_read_->page](const Page &data) { show_page(page, data); });
    } else if (operation == device.STATE_WRITE_PAGE && last_write_) {
        result_->setPlainText("Successfully wrote page " + last_write_->range);
    }
}

void NFCRFID::show_tag(const QuorbletNFCRFID::TagID &tag) {
    if (tag.tag_type != scanned_type_ || scanned_type_ != tag_type())
        return;
    if (tag.tid_length == 4 || tag.tid_length == 7)
        tag_->setText("Found tag with ID <b>" + nfc::spaced_hex(std::span(tag.tid).first(tag.tid_length)) + "</b>");
    else
        tag_->setText(QString("Found tag with unsupported ID length (%1)").arg(tag.tid_length));
    enable_pages(true);
}

void NFCRFID::show_page(int page, const Page &data) {
    const size_t page_size = scanned_type_ == device.TAG_TYPE_TYPE1   ? 8
                             : scanned_type_ == device.TAG_TYPE_TYPE2 ? 4
                                                                      : data.size();
    QStringList lines;
    for (size_t first = 0; first < data.size(); first += page_size)
        lines +=
            QString("Page %1: ").arg(page + lines.size()) + nfc::spaced_hex(std::span(data).subspan(first, page_size));
    result_->setPlainText(lines.join('\n'));
    data_->set(data);
}

static const RegisterTab<NFCRFID> registered{"nfc_rfid"};

} // namespace nfc_rfid
