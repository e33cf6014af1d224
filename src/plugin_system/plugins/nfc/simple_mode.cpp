#include "plugin_system/plugins/nfc/simple_mode.h"

#include "bindings/error.h"
#include "plugin_system/plugins/nfc/tag_controls.h"

namespace nfc {

constexpr int MAX_TAGS = 8;

SimpleMode::SimpleMode(PluginBase &tab, const QuorbletNFC &device)
    : polling_(new CallbackEmulator(
          this,
          [device] {
              std::vector<Tag> tags(MAX_TAGS);
              for (int i = 0; i < MAX_TAGS; ++i) {
                  try {
                      tags[size_t(i)] = device.simple_get_tag_id(i);
                  } catch (const Error &) {
                  }
              }
              return tags;
          },
          [this](const std::vector<Tag> &tags) { show_tags(tags); },
          [&tab](const Failure &failure) { tab.handle_failure(failure); })) {
    setObjectName("tree_tags");
    setAccessibleName("Tags");
    setRootIsDecorated(false);
    setMinimumHeight(300);
    setHeaderLabels({"#", "Tag Type", "Tag ID", "Last Seen [Seconds ago]"});
    setColumnWidth(0, 50);
    setColumnWidth(1, 250);
    setColumnWidth(2, 250);
}

// Updates the rows in place. The selection stays at its row, even if that now shows another tag.
void SimpleMode::show_tags(const std::vector<Tag> &tags) {
    QList<QStringList> rows;
    for (const Tag &tag : tags) {
        if (!tag) {
            rows += {"-", "-", "-", "-"};
            continue;
        }
        if (tag->tag_id.empty())
            break;
        rows += {QString::number(rows.size() + 1), TAG_TYPES.value(tag->tag_type, "Unknown"), spaced_hex(tag->tag_id),
                 QString::number(tag->last_seen / 1000)};
    }

    if (currentIndex().row() >= rows.size())
        setCurrentItem(nullptr);
    while (topLevelItemCount() > rows.size())
        delete takeTopLevelItem(topLevelItemCount() - 1);
    for (int row = 0; row < rows.size(); ++row) {
        if (row == topLevelItemCount())
            addTopLevelItem(new QTreeWidgetItem);
        for (int column = 0; column < columnCount(); ++column)
            topLevelItem(row)->setText(column, rows[row][column]);
    }
}

} // namespace nfc
