#pragma once

#include <vector>

#include <QStringList>

#include "oxa/board/session.h"

namespace oxa {

// This program keeps its own texts, and brings one to the board only for the call that needs it:
//
//     session.get("Could not open directory object", &QuorbOXA::open_directory, on_board(session, name).id())
Object on_board(const Session &session, const QString &text);
Object on_board(const Session &session, const QStringList &texts);

QString text_of(const Object &string); // throws if it is no UTF-8
// For what people have given a program: replacement characters stand for what is no UTF-8.
QString readable_text_of(const Object &string);
QStringList readable_texts_of(const Object &list);
std::vector<Object> items_of(const Object &list);

} // namespace oxa
