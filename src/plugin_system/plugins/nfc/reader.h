#pragma once

#include "bindings/quorblet_nfc.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/plugins/nfc/ndef.h"
#include "plugin_system/plugins/nfc/tag_controls.h"

class QBoxLayout;
class QComboBox;
class QGroupBox;
class QPlainTextEdit;
class QSpinBox;
class QTextEdit;

namespace nfc {

// Controls of the reader mode: the module finds tags of the selected type, and reads and writes their pages.
class Reader : public QWidget {
public:
    Reader(PluginBase &tab, const QuorbletNFC &device);

    void restart(); // resets the controls: the module has no tag yet
    void state_changed(int state);

private:
    struct PageAccess {
        int page, length;
        std::optional<Bytes> data; // to write; nullopt to read
    };

    int tag_type() const;
    int file() const; // for tags of type 4, which have files instead of pages
    int page_size() const;

    void add_tag_group(QBoxLayout *layout);
    void add_read_group(QBoxLayout *layout);
    void add_write_group(QBoxLayout *layout);
    void show_tag_type();
    void enable_pages(bool enabled);

    void request_tag();
    void read_page();
    void write_page();
    void start_access(const PageAccess &access);
    void carry_out(const PageAccess &access);
    void read_tag();
    void show_tag(const QuorbletNFC::ReaderGetTagID &tag);
    void read_result();
    void show_page(int page, const Bytes &data);
    template <class F> void send(F command) { tab_.queue(std::move(command), Ignore{}, OnFailure::report); }

    PluginBase &tab_;
    const QuorbletNFC device_;

    QComboBox *tag_type_, *file_;
    QLabel *tag_;

    QGroupBox *read_group_;
    QSpinBox *read_page_, *read_length_;
    KeyRow *key_;
    QTextEdit *result_;

    QGroupBox *write_group_;
    QSpinBox *write_page_;
    std::optional<PageBytes> data_;
    QPlainTextEdit *values_;
    QWidget *page_fields_, *file_fields_; // one of them is shown

    std::optional<int> last_read_;              // page of the latest "Read"
    std::optional<PageAccess> waiting_for_key_; // starts when the tag has accepted the key
    std::unique_ptr<QObject> answers_;          // context of the reads from the present tag
};

} // namespace nfc
