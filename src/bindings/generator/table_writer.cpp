#include "bindings/generator/table_writer.h"

#include <algorithm>
#include <sstream>

static void write_functions(std::ostream &out, const std::string &table, const std::vector<Function> &functions,
                            const std::string &last_row = "") {
    out << "constexpr FunctionInfo " << table << "[] = {\n";
    for (const Function &function : functions)
        out << "    {" << function.id << ", " << quoted(function.name) << ", " << quoted(function.request) << ", "
            << quoted(function.response) << ", " << function.response_expected << "},\n";
    out << last_row << "};\n";
}

static void write_kind(std::ostream &out, const Description &kind) {
    const std::string &name = kind.class_name;
    out << '\n';
    write_functions(out, name + "_functions", kind.functions);
    if (!kind.callbacks.empty()) {
        out << "constexpr CallbackInfo " << name << "_callbacks[] = {\n";
        for (const CallbackFunction &callback : kind.callbacks)
            out << "    {" << callback.id << ", " << quoted(callback.name) << ", " << quoted(callback.payload)
                << "},\n";
        out << "};\n";
    }
    if (!kind.high_level_callbacks.empty()) {
        out << "constexpr HighLevelCallbackInfo " << name << "_high_level_callbacks[] = {\n";
        for (const HighLevelCallback &callback : kind.high_level_callbacks) {
            bool single_chunk = callback.roles.find("offset") == std::string::npos;
            out << "    {" << callback.id << ", " << quoted(callback.name) << ", " << quoted(callback.roles) << ", "
                << callback.length << ", " << (single_chunk ? "true" : "false") << "},\n";
        }
        out << "};\n";
    }
    out << "constexpr DeviceClass " << name << " = {" << quoted(name) << ", " << kind.identifier << ", "
        << quoted(kind.display_name) << ", " << quoted(kind.url_part) << ", {" << kind.api_version << "}, " << name
        << "_functions, " << kind.family << "_functions, " << (kind.callbacks.empty() ? "{}" : name + "_callbacks")
        << ", " << (kind.high_level_callbacks.empty() ? "{}" : name + "_high_level_callbacks") << "};\n";
}

std::string write_tables(const std::vector<Description> &families, const std::vector<Description> &kinds) {
    std::ostringstream out;
    out << "#include \"bindings/device_class.h\"\n\nnamespace {\n\n";
    write_functions(out, "Device_functions", {}, "    GET_IDENTITY,\n");
    for (const Description &family : families)
        write_functions(out, family.class_name + "_functions", family.functions, "    GET_IDENTITY,\n");
    for (const Description &kind : kinds)
        write_kind(out, kind);

    std::vector<std::string> names;
    for (const Description &kind : kinds)
        names.push_back(kind.class_name);
    std::sort(names.begin(), names.end());
    out << "\nconstexpr const DeviceClass *DEVICE_CLASSES[] = {\n";
    for (const std::string &name : names)
        out << "    &" << name << ",\n";
    out << "};\n\n} // namespace\n\n"
        << "std::span<const DeviceClass *const> device_classes() {\n    return DEVICE_CLASSES;\n}\n";
    return out.str();
}
