#include "data_logger/option_keeper.h"

#include "bindings/device.h"
#include "data_logger/event_logger.h"
#include "data_logger/text.h"

using nlohmann::json;

static constexpr double RETRY_INTERVAL_S = 1;

static bool is_silence(const std::exception &exception) {
    const auto *error = dynamic_cast<const Error *>(&exception);
    return error && (error->value == Error::TIMEOUT || error->value == Error::NOT_CONNECTED);
}

static int get_argument(const OptionSpec &option, const json &value) {
    auto choice = std::get_if<ChoiceOption>(&option.type);
    if (!choice)
        return value.get<int>(); // of a bool, too
    if (const Choice *chosen = choice->find(value.get<std::string>()))
        return chosen->argument;
    throw std::invalid_argument("There is no choice " + value.dump() + " for " + option.name);
}

OptionKeeper::OptionKeeper(const KindSpec &kind, std::shared_ptr<const Device> device,
                           std::function<void(const Device &)> ask)
    : kind_(kind), device_(std::move(device)), ask_(std::move(ask)), timer_(RETRY_INTERVAL_S, [this] {
          try {
              ensure();
          } catch (const Error &) { // later, then
          }
      }) {}

void OptionKeeper::start() {
    timer_.start();
    timer_.hurry();
}

void OptionKeeper::ensure() {
    if (settled_ == doubts_)
        return;
    const int failures = failures_;
    std::lock_guard lock(mutex_);
    const int doubts = doubts_; // there may be more of them before we are done
    if (settled_ == doubts)
        return;
    if (failures_ != failures) // we have waited for somebody who has asked in vain
        std::rethrow_exception(last_failure_);
    try {
        ask_(*device_); // setters don't tell whether anybody is there
        if (kind_.apply)
            apply();
        has_warned_ = false;
    } catch (const std::exception &exception) {
        warn(exception);
        if (is_silence(exception)) {
            last_failure_ = std::current_exception();
            ++failures_;
            throw;
        }
    }
    settled_ = doubts;
}

void OptionKeeper::apply() {
    EventLogger::debug(fill_in(R"(Applying options for "{0}" with UID "{1}")", {kind_.name, device_->uid_string()}));
    std::vector<int> arguments;
    for (const OptionSpec &option : kind_.options)
        arguments.push_back(get_argument(option, entry_->at("options").at(option.name).at("value")));
    (was_applied_ ? kind_.restore : kind_.apply)(*device_, arguments);
    was_applied_ = true;
}

void OptionKeeper::warn(const std::exception &exception) {
    const auto *error = dynamic_cast<const Error *>(&exception);
    if (!kind_.apply || (error && error->value == Error::NOT_CONNECTED) || std::exchange(has_warned_, true))
        return;
    EventLogger::warning(fill_in(R"(Could not apply options for "{0}" with UID "{1}": {2})",
                                 {kind_.name, device_->uid_string(), exception.what()}));
}
