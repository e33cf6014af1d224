#pragma once

#include <functional>
#include <utility>

#include <QString>

class PluginBase;
class QObject;

struct SaveTexts {
    QString title, saved, not_saved;
};

// Whether all is saved, what the user is told instead of the usual texts, and what comes after that.
struct SaveResult {
    SaveResult(bool saved, QString text = {}) : saved(saved), text(std::move(text)) {}

    bool saved;
    QString text;
    std::function<void()> then = [] {};
};

// Writes settings and reads them back among the tab's other calls, then tells the user whether both agree, unless the
// part is gone by then.
void save_and_tell(PluginBase &tab, QObject *part, const SaveTexts &texts,
                   std::function<SaveResult()> write_and_compare);
