#include "oxa/programs/wizard/java_classes.h"

#include <map>
#include <stdexcept>

#include <QFile>
#include <QtEndian>

#include "core/job.h"
#include "core/utf8.h"
#include "core/zip_reader.h"

namespace oxa {

namespace {

constexpr int MAX_CLASS_SIZE = 64 << 20; // in bytes; far more than any compiler writes
constexpr int PUBLIC = 0x0001, PUBLIC_STATIC = 0x0009;

class ClassReader {
public:
    explicit ClassReader(const QByteArray &data) : data_(data) {}

    QByteArray read(quint32 length) {
        if (length > quint32(data_.size() - position_))
            throw std::runtime_error("Truncated class file");
        position_ += int(length);
        return QByteArray::fromRawData(data_.constData() + position_ - length, int(length));
    }
    template <class T> T number() { return qFromBigEndian<T>(read(sizeof(T)).constData()); }
    quint8 u1() { return number<quint8>(); }
    quint16 u2() { return number<quint16>(); }
    quint32 u4() { return number<quint32>(); }

    void skip_attributes() {
        for (int rest = u2(); rest > 0; --rest) {
            u2();
            read(u4());
        }
    }

private:
    const QByteArray &data_;
    int position_ = 0;
};

struct Constants {
    std::map<int, QByteArray> texts;
    std::map<int, int> classes; // indexes of their names in texts
    int main = 0;               // index of the text "main", or 0
};

Constants read_constants(ClassReader &file) {
    Constants constants;
    const int count = file.u2();
    for (int index = 1; index < count; ++index) {
        switch (const int tag = file.u1()) {
        case 1: // text
            constants.texts[index] = file.read(file.u2());
            if (constants.main == 0 && constants.texts[index] == "main")
                constants.main = index;
            break;
        case 7:
            constants.classes[index] = file.u2();
            break;
        case 8: // two bytes: string, method type, module, package
        case 16:
        case 19:
        case 20:
            file.read(2);
            break;
        case 15: // three bytes: method handle
            file.read(3);
            break;
        case 3: // four bytes: numbers, references
        case 4:
        case 9:
        case 10:
        case 11:
        case 12:
        case 17:
        case 18:
            file.read(4);
            break;
        case 5: // eight bytes: long and double, which take two indexes
        case 6:
            file.read(8);
            ++index;
            break;
        default:
            throw std::runtime_error("Unknown constant " + std::to_string(tag) + " in class file");
        }
    }
    return constants;
}

// Java encodes the character 0 as two bytes, which is invalid in UTF-8.
QString class_name(QByteArray name) {
    std::optional<QString> text = decode_utf8(name);
    if (!text)
        text = decode_utf8(name.replace("\xc0\x80", QByteArray(1, '\0')));
    if (!text)
        throw std::runtime_error("Damaged name in class file");
    return text->replace('/', '.');
}

} // namespace

std::optional<QString> has_main_method(const QByteArray &class_file) {
    ClassReader file(class_file);
    if (!class_file.startsWith("\xca\xfe\xba\xbe"))
        return {};
    file.read(8); // magic number and version
    const Constants constants = read_constants(file);
    if (constants.main == 0)
        return {};

    const int flags = file.u2(), this_class = file.u2();
    file.u2();
    if (!(flags & PUBLIC))
        return {};
    file.read(2 * file.u2()); // interfaces
    for (int fields = file.u2(); fields > 0; --fields) {
        file.read(6);
        file.skip_attributes();
    }
    for (int methods = file.u2(); methods > 0; --methods) {
        const int flags = file.u2(), name = file.u2(), type = file.u2();
        const auto type_text = constants.texts.find(type);
        if (name == constants.main && (flags & PUBLIC_STATIC) == PUBLIC_STATIC && type_text != constants.texts.end() &&
            type_text->second == "([Ljava/lang/String;)V")
            return class_name(constants.texts.at(constants.classes.at(this_class)));
        file.skip_attributes();
    }
    return {};
}

static void open(QFile &file) {
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error(file.errorString().toStdString());
}

QStringList get_class_file_main_classes(const QString &path) {
    QFile file(path);
    open(file);
    const std::optional<QString> name = has_main_method(file.read(MAX_CLASS_SIZE));
    return name ? QStringList{*name} : QStringList();
}

QStringList get_jar_file_main_classes(const QString &path) {
    QFile file(path);
    open(file);
    ZipReader jar(file);
    QStringList classes;
    while (jar.next()) {
        check_job();
        if (!jar.name().endsWith(".class"))
            continue;
        if (const std::optional<QString> name = has_main_method(jar.read(MAX_CLASS_SIZE)))
            classes += *name;
    }
    return classes;
}

QStringList get_main_classes_from_class_or_jar(const std::vector<Upload> &uploads) {
    QStringList classes;
    for (const Upload &upload : uploads) {
        check_job();
        try {
            if (upload.source.endsWith(".jar"))
                classes += get_jar_file_main_classes(upload.source);
            else if (upload.source.endsWith(".class"))
                classes += get_class_file_main_classes(upload.source);
        } catch (const std::exception &) { // the user can still type a class name
        }
    }
    classes.removeDuplicates();
    classes.sort();
    return classes;
}

} // namespace oxa
