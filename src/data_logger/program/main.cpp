#include <atomic>
#include <clocale>
#include <csignal>
#include <iostream>
#include <thread>

#include <getopt.h>

#include "core/file_writing.h"
#include "core/version.h"
#include "data_logger/config.h"
#include "data_logger/data_logger.h"
#include "data_logger/event_logger.h"

using namespace std::chrono_literals;

namespace {

constexpr const char *USAGE = R"(usage: quorbv-logger [-h] [-v]
                     [--console-log-level {none,debug,info,warning,error,critical}]
                     [--override-csv-file-name FILE] [--override-log-file-name FILE]
                     CONFIG
)";

constexpr const char *HELP = R"(
Quenlo Data Logger

  CONFIG                config file location
  -h, --help            show this help message and exit
  -v, --version         show version and exit
  --console-log-level {none,debug,info,warning,error,critical}
                        change console log level (default: info)
  --override-csv-file-name FILE
                        override CSV file name in config
  --override-log-file-name FILE
                        override log file name in config
)";

struct Arguments {
    std::string config, console_log_level = "info";
    std::optional<std::string> csv_file_name, log_file_name;
};

[[noreturn]] void exit_with_usage(const std::string &error) {
    std::cerr << USAGE << "quorbv-logger: error: " << error << std::endl;
    std::exit(2);
}

Arguments parse_arguments(int argc, char **argv) {
    static const option OPTIONS[] = {
        {"help", no_argument, nullptr, 'h'},
        {"version", no_argument, nullptr, 'v'},
        {"console-log-level", required_argument, nullptr, 'l'},
        {"override-csv-file-name", required_argument, nullptr, 'c'},
        {"override-log-file-name", required_argument, nullptr, 'd'},
        {},
    };
    Arguments arguments;
    for (int option; (option = getopt_long(argc, argv, "hv", OPTIONS, nullptr)) != -1;) {
        switch (option) {
        case 'h':
            std::cout << USAGE << HELP;
            std::exit(0);
        case 'v':
            std::cout << QUORBV_VERSION << std::endl;
            std::exit(0);
        case 'l':
            arguments.console_log_level = optarg;
            break;
        case 'c':
            arguments.csv_file_name = optarg;
            break;
        case 'd':
            arguments.log_file_name = optarg;
            break;
        default: // getopt has printed the error
            std::cerr << USAGE;
            std::exit(2);
        }
    }
    if (argc - optind != 1)
        exit_with_usage(optind == argc ? "CONFIG is missing" : "there is more than one CONFIG");
    arguments.config = argv[optind];
    return arguments;
}

void start_console_log(const std::string &level) {
    if (level == "none")
        return;
    try {
        EventLogger::add_logger(std::make_shared<ConsoleLogger>(EventLogger::find_level(level)));
    } catch (const std::out_of_range &error) {
        exit_with_usage(error.what());
    }
}

std::atomic<int> received_signal = 0;
static_assert(std::atomic<int>::is_always_lock_free);

void handle_signals() {
    const auto handle = [](int signal) { received_signal = signal; };
    for (int signal : {SIGINT, SIGTERM})
        std::signal(signal, handle);
    if (std::signal(SIGHUP, handle) == SIG_IGN) // set by nohup
        std::signal(SIGHUP, SIG_IGN);
    survive_write_errors();
}

// Logs until a signal arrives. Returns the exit status.
int run_logger(const Arguments &arguments) {
    auto config = load_and_validate_config(arguments.config);
    if (!config)
        return DataLoggerException::DL_CRITICAL_ERROR;
    if (arguments.csv_file_name)
        (*config)["data"]["csv"]["file_name"] = *arguments.csv_file_name;
    if (arguments.log_file_name)
        (*config)["debug"]["log"]["file_name"] = *arguments.log_file_name;

    auto logger = start_logger(*config);
    if (!logger)
        return DataLoggerException::DL_CRITICAL_ERROR;
    while (!received_signal)
        std::this_thread::sleep_for(250ms);
    EventLogger::info(received_signal == SIGHUP ? "Received SIGHUP" : "Received SIGINT/SIGTERM");
    logger->stop();
    return 0;
}

} // namespace

int main(int argc, char **argv) {
    std::setlocale(LC_ALL, "");
    std::setlocale(LC_NUMERIC, "C"); // numbers in files must have a decimal point
    Arguments arguments = parse_arguments(argc, argv);
    start_console_log(arguments.console_log_level);
    handle_signals();
    return run_logger(arguments);
}
