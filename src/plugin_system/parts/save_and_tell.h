#pragma once

#include <functional>
#include <utility>

#include <QString>

class PluginBase;
class QObject;

struct SaveTexts {
    QString title, saved, not_saved;
};

struct SaveResult {
    SaveResult(bool saved, QString text = {}) : saved(saved), text(std::move(text)) {}

    bool saved;
    QString text;                       // shown instead of the one in SaveTexts
    std::function<void()> then = [] {}; // runs after the message
};

// Queues a call that writes settings and reads them back. Then tells the user whether both agree, unless part has been
// destroyed.
void save_and_tell(PluginBase &tab, QObject *part, const SaveTexts &texts,
                   std::function<SaveResult()> write_and_compare);
