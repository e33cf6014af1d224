#pragma once

#include <string>
#include <vector>

#include <nlohmann/json.hpp>

// Logs all errors of a configuration. Adds "secret" and "time_format_strftime" if they are missing.
class ConfigValidator {
public:
    explicit ConfigValidator(nlohmann::json &config) : config_(config) {}

    bool validate(); // returns true if there are no errors

private:
    void validate_hosts();
    void validate_data();
    void validate_debug();
    void validate_devices();
    void validate_device(const nlohmann::json &device);
    void validate_host_of_device(const nlohmann::json &device, const std::string &uid);
    template <class Spec, class Validate>
    void validate_members(const nlohmann::json &device, const std::string &uid, const char *key, const char *title,
                          const std::vector<Spec> &specs, Validate validate);
    void validate_values(const nlohmann::json &device, const std::string &uid, const struct KindSpec &kind);
    void validate_subvalues(const nlohmann::json &value, const std::string &uid, const struct ValueSpec &spec);
    void validate_options(const nlohmann::json &device, const std::string &uid, const struct KindSpec &kind);
    void validate_option(const nlohmann::json &value, const std::string &uid, const struct OptionSpec &spec);

    template <class... Names> void report_error(const char *text, const Names &...names);

    // Returns the member. Reports an error and returns null if it is missing or has another type.
    using TypeTest = bool (nlohmann::json::*)() const;
    template <class... Names>
    const nlohmann::json *check(const nlohmann::json &object, const char *key, TypeTest has_type, const char *missing,
                                const char *wrong_type, const Names &...names);

    nlohmann::json &config_;
    int error_count_ = 0;
};
