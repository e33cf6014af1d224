#include "plugin_system/plugins/nfc/record_rows.h"

#include <stdexcept>

#include <QLineEdit>

#include "widgets/controls.h"
#include "widgets/value_control.h"

namespace nfc {

// In the order of their identifier codes, which start at 1.
static const struct {
    const char *name, *prefix;
} URI_PREFIXES[] = {{"httpwww", "http://www."},
                    {"httpswww", "https://www."},
                    {"http", "http://"},
                    {"https", "https://"},
                    {"tel", "tel:"},
                    {"mailto", "mailto:"},
                    {"ftpanonymousanonymous", "ftp://anonymous:anonymous@"},
                    {"ftp_ftp", "ftp://ftp."},
                    {"ftps", "ftps://"},
                    {"sftp", "sftp://"},
                    {"smb", "smb://"},
                    {"nfs", "nfs://"},
                    {"ftp", "ftp://"},
                    {"dav", "dav://"},
                    {"news", "news:"},
                    {"telnet", "telnet://"},
                    {"imap", "imap:"},
                    {"rtsp", "rtsp://"},
                    {"urn", "urn:"},
                    {"pop", "pop:"},
                    {"sip", "sip:"},
                    {"sips", "sips:"},
                    {"tftp", "tftp:"},
                    {"btspp", "btspp://"},
                    {"btl2cap", "btl2cap://"},
                    {"btgoep", "btgoep://"},
                    {"tcpobex", "tcpobex://"},
                    {"irdaobex", "irdaobex://"},
                    {"file", "file://"},
                    {"urnepcid", "urn:epc:id:"},
                    {"urnepctag", "urn:epc:tag:"},
                    {"urnepcpat", "urn:epc:pat:"},
                    {"urnepcraw", "urn:epc:raw:"},
                    {"urnepc", "urn:epc:"},
                    {"urnnfc", "urn:nfc:"}};

static QComboBox *choice_of_prefixes(const QString &no_prefix) {
    auto *combo = new QComboBox;
    combo->addItem(no_prefix);
    for (const auto &[name, prefix] : URI_PREFIXES) {
        combo->addItem(name);
        combo->setItemData(combo->count() - 1, prefix, Qt::ToolTipRole);
    }
    QObject::connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), combo,
                     [combo] { combo->setToolTip(combo->currentData(Qt::ToolTipRole).toString()); });
    return combo;
}

static QLineEdit *line_edit(int max_length) {
    auto *edit = new QLineEdit;
    edit->setMaxLength(max_length);
    return edit;
}

RecordRows::RecordRows(QFormLayout *form, const QString &no_prefix)
    : type_(add_row(form, "Record Type:", choice({"Text Record", "URI Record"}))),
      prefix_(add_row(form, "URI Prefix:", choice_of_prefixes(no_prefix))),
      text_(add_row(form, "Text Data:", line_edit(246))),
      uri_(add_row(form, "URI:", line_edit(248))) {
    QObject::connect(type_, qOverload<int>(&QComboBox::currentIndexChanged), type_, [this] { update(); });
    update();
}

bool RecordRows::is_uri() const {
    return type_->currentIndex() == 1;
}

void RecordRows::set_shown(bool shown) {
    shown_ = shown;
    update();
}

void RecordRows::update() {
    show_row(type_, shown_);
    show_row(text_, shown_ && !is_uri());
    show_row(prefix_, shown_ && is_uri());
    show_row(uri_, shown_ && is_uri());
}

std::optional<Bytes> RecordRows::message(const Complain &complain) const {
    const QString text = is_uri() ? uri_->text() : text_->text();
    if (text.isEmpty()) {
        complain(is_uri() ? "Input is empty. Please provide URI." : "Input is empty. Please provide text input.");
        return {};
    }
    try {
        return is_uri() ? pack_ndef_record_uri(text, prefix_->currentIndex()) : pack_ndef_record_text(text);
    } catch (const std::length_error &) {
        complain(CANNOT_START_DISCOVERY);
        return {};
    }
}

} // namespace nfc
