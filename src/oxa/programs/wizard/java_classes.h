#pragma once

#include <optional>

#include <QStringList>

#include "oxa/programs/wizard/files_page.h"

// Where Java programs can begin: public classes with a method "public static void main(String[])", by their names with
// dots. Damaged files throw std::runtime_error.
namespace oxa {

std::optional<QString> has_main_method(const QByteArray &class_file);

QStringList get_class_file_main_classes(const QString &path);
QStringList get_jar_file_main_classes(const QString &path);

// Of all these files, sorted. Those that can't be read have none.
QStringList get_main_classes_from_class_or_jar(const std::vector<Upload> &uploads);

} // namespace oxa
