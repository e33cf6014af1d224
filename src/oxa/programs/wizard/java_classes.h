#pragma once

#include <optional>

#include <QStringList>

#include "oxa/programs/wizard/files_page.h"

// Functions to find the main classes of Java programs: public classes with a method "public static void
// main(String[])". They return names with dots, and throw std::runtime_error for damaged files.
namespace oxa {

std::optional<QString> has_main_method(const QByteArray &class_file);

QStringList get_class_file_main_classes(const QString &path);
QStringList get_jar_file_main_classes(const QString &path);

// Searches all .class and .jar files. The result is sorted. Skips files that can't be read.
QStringList get_main_classes_from_class_or_jar(const std::vector<Upload> &uploads);

} // namespace oxa
