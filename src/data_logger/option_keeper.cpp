#include "data_logger/option_keeper.h"

#include "bindings/device.h"
#include "data_logger/event_logger.h"
#include "data_logger/text.h"

using nlohmann::json;

static constexpr double RETRY_INTERVAL_S = 1;

static int get_argument(const OptionSpec &option, const json &value) {
    auto choice = std::get_if<ChoiceOption>(&option.type);
    if (!choice)
        return value.get<int>(); // also converts bools
    if (const Choice *chosen = choice->find(value.get<std::string>()))
        return chosen->argument;
    throw std::invalid_argument("There is no choice " + value.dump() + " for " + option.name);
}

OptionKeeper::OptionKeeper(const KindSpec &kind, std::shared_ptr<const Device> device,
                           std::function<void(const Device &)> check_device)
    : kind_(kind), device_(std::move(device)), check_device_(std::move(check_device)), timer_(RETRY_INTERVAL_S, [this] {
          try {
              ensure();
          } catch (const Error &) { // the timer tries again
          }
      }) {}

void OptionKeeper::start() {
    timer_.start();
    timer_.hurry();
}

int OptionKeeper::restarts() const {
    return suspected_restarts_ + device_->start_count();
}

int OptionKeeper::ensure() {
    int restarts = this->restarts(); // more may come while the options are applied
    if (settled_ == restarts)
        return restarts;
    const int failures = failures_;
    std::lock_guard lock(mutex_);
    restarts = this->restarts();
    if (settled_ == restarts)
        return restarts;
    if (failures_ != failures) // another thread has just tried and failed
        throw Error(last_error_.first, last_error_.second);
    try {
        check_device_(*device_); // setters don't fail if the device is absent
        if (kind_.apply)
            apply();
        if (std::exchange(has_warned_, false))
            EventLogger::info(
                fill_in(R"(Applied options for "{0}" with UID "{1}")", {kind_.name, device_->uid_string()}));
    } catch (const Error &error) {
        if (error.value != Error::NOT_CONNECTED) // logged once, by DataLogger
            warn(error.what());
        if (error.value == Error::TIMEOUT || error.value == Error::NOT_CONNECTED ||
            error.value == Error::WRONG_DEVICE_TYPE) {
            last_error_ = {error.value, error.description};
            ++failures_;
            throw;
        }
    } catch (const std::exception &exception) {
        warn(exception.what());
    }
    settled_ = restarts;
    return restarts;
}

void OptionKeeper::apply() {
    EventLogger::debug(fill_in(R"(Applying options for "{0}" with UID "{1}")", {kind_.name, device_->uid_string()}));
    std::vector<int> arguments;
    for (const OptionSpec &option : kind_.options)
        arguments.push_back(get_argument(option, entry_->at("options").at(option.name).at("value")));
    (was_applied_ ? kind_.restore : kind_.apply)(*device_, arguments);
    was_applied_ = true;
}

void OptionKeeper::warn(const std::string &reason) {
    if (kind_.apply && !std::exchange(has_warned_, true))
        EventLogger::warning(fill_in(R"(Could not apply options for "{0}" with UID "{1}": {2})",
                                     {kind_.name, device_->uid_string(), reason}));
}
