#pragma once

#include <functional>

#include <QString>

class QObject;

namespace master {

struct SaveTexts {
    QString title, saved, not_saved;
};

// Writes settings and reads them back on the background worker, then tells the user whether both agree.
void save_and_tell(QObject *context, const SaveTexts &texts, std::function<bool()> write_and_compare);

} // namespace master
