// Writes C++ code from the files that describe the device kinds:
//   device_class_generator class <description.json> <header>   also writes the source file beside the header
//   device_class_generator tables <list of descriptions> <source>

#include "bindings/generator/class_writer.h"
#include "bindings/generator/table_writer.h"

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

// Doesn't write unchanged files, so that the files that depend on them aren't rebuilt.
static void write_file(const std::filesystem::path &path, const std::string &text) {
    std::ifstream old(path, std::ios::binary);
    if (old && std::string(std::istreambuf_iterator<char>(old), {}) == text)
        return;
    old.close();
    std::ofstream out(path, std::ios::binary);
    out << text;
    if (!out.flush())
        throw std::runtime_error("Can't write " + path.string());
}

static void write_class(const std::string &description_file, std::filesystem::path header) {
    const Description description = read_description(description_file);
    write_file(header, write_header(description));
    write_file(std::filesystem::path(header).replace_extension(".cpp"),
               write_source(description, header.filename().string()));
}

static void write_all_tables(const std::string &list_file, const std::string &source) {
    std::vector<Description> families, kinds;
    std::ifstream list(list_file);
    for (std::string path; std::getline(list, path);) {
        Description description = read_description(path);
        (description.is_family() ? families : kinds).push_back(std::move(description));
    }
    write_file(source, write_tables(families, kinds));
}

int main(int argc, char **argv) try {
    const std::string mode = argc == 4 ? argv[1] : "";
    if (mode == "class")
        write_class(argv[2], argv[3]);
    else if (mode == "tables")
        write_all_tables(argv[2], argv[3]);
    else
        throw std::runtime_error("Usage: device_class_generator class|tables <input> <output>");
} catch (const std::exception &exception) {
    std::cerr << exception.what() << '\n';
    return 1;
}
