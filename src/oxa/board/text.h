#pragma once

#include <vector>

#include <QStringList>

#include "oxa/board/session.h"

namespace oxa {

// Copies texts to the board, for a call that takes the id of a string or list object:
//
//     session.get("Could not open directory object", &QuorbOXA::open_directory, on_board(session, name).id())
Object on_board(const Session &session, const QString &text);
Object on_board(const Session &session, const QStringList &texts);

QString text_of(const Object &string); // throws if it isn't UTF-8
// For user input, such as a program's arguments: invalid UTF-8 becomes replacement characters.
QString readable_text_of(const Object &string);
QStringList readable_texts_of(const Object &list);
std::vector<Object> items_of(const Object &list);

} // namespace oxa
