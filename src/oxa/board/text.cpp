#include "oxa/board/text.h"

#include "core/utf8.h"

namespace oxa {

static constexpr int CHUNK = 58; // maximum bytes per call

static int length_of(const Object &list) {
    return list.session()
        .call(QString("Could not get length of list object %1").arg(list.id()), &QuorbOXA::get_list_length, list.id())
        .length;
}

Object on_board(const Session &session, const QString &text) {
    const std::string bytes = text.toStdString();
    const Object string = session.get("Could not allocate string object", &QuorbOXA::allocate_string, bytes.size(),
                                      bytes.substr(0, CHUNK));
    for (std::size_t offset = CHUNK; offset < bytes.size(); offset += CHUNK)
        session.call(QString("Could not set chunk of string object %1 at offset %2").arg(string.id()).arg(offset),
                     &QuorbOXA::set_string_chunk, string.id(), offset, bytes.substr(offset, CHUNK));
    return string;
}

Object on_board(const Session &session, const QStringList &texts) {
    const Object list = session.get("Could not allocate list object", &QuorbOXA::allocate_list, texts.size());
    for (int index = 0; index < texts.size(); index++) {
        const Object item = on_board(session, texts[index]);
        session.retry(
            [&] {
                session.call_once(QString("Could not append item %1 to list object %2").arg(item.id()).arg(list.id()),
                                  &QuorbOXA::append_to_list, list.id(), item.id());
            },
            [&] { return length_of(list) > index; });
    }
    return list;
}

static QByteArray read(const Object &string) {
    const std::uint32_t length = string.session()
                                     .call(QString("Could not get length of string object %1").arg(string.id()),
                                           &QuorbOXA::get_string_length, string.id())
                                     .length;
    std::string bytes;
    while (bytes.size() < length) {
        const std::string chunk =
            string.session()
                .call(
                    QString("Could not get chunk of string object %1 at offset %2").arg(string.id()).arg(bytes.size()),
                    &QuorbOXA::get_string_chunk, string.id(), bytes.size())
                .buffer;
        if (chunk.empty()) // a zero byte ends the text
            break;
        bytes += chunk;
    }
    return QByteArray::fromStdString(bytes);
}

QString text_of(const Object &string) {
    const auto text = decode_utf8(read(string));
    if (!text)
        throw std::runtime_error("String object " + std::to_string(string.id()) + " is not UTF-8 encoded");
    return *text;
}

QString readable_text_of(const Object &string) {
    return QString::fromUtf8(read(string));
}

std::vector<Object> items_of(const Object &list) {
    const int length = length_of(list);
    std::vector<Object> items;
    for (int index = 0; index < length; index++)
        items.push_back(
            list.session().get(QString("Could not get item at index %1 of list object %2").arg(index).arg(list.id()),
                               &QuorbOXA::get_list_item, list.id(), index));
    return items;
}

QStringList readable_texts_of(const Object &list) {
    QStringList texts;
    for (const Object &item : items_of(list))
        texts << readable_text_of(item);
    return texts;
}

} // namespace oxa
