#pragma once

#include <string>
#include <vector>

#include <nlohmann/json.hpp>

// Finds every fault of a configuration and reports it in the event log. Adds two members that may be missing.
class ConfigValidator {
public:
    explicit ConfigValidator(nlohmann::json &config) : config_(config) {}

    bool validate(); // true without faults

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

    // The member, or nothing after reporting that it is missing or of another type.
    using TypeTest = bool (nlohmann::json::*)() const;
    template <class... Names>
    const nlohmann::json *check(const nlohmann::json &object, const char *key, TypeTest has_type, const char *missing,
                                const char *wrong_type, const Names &...names);

    nlohmann::json &config_;
    int error_count_ = 0;
};
