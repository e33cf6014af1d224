#pragma once

#include <algorithm>
#include <chrono>
#include <ctime>
#include <fstream>
#include <string>

#include <QAbstractButton>
#include <QComboBox>
#include <QEventLoop>
#include <QSpinBox>
#include <QTimer>

#include "main_window/device_tree.h"
#include "main_window/main_window.h"

using Clock = std::chrono::steady_clock;

inline double seconds_since(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

inline double processor_seconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

class Viewer {
public:
    Viewer() { window.show(); }

    // Returns when the tree shows this number of devices.
    void connect(int port, int devices) {
        window.findChild<QComboBox *>("combo_host")->setEditText("127.0.0.1");
        window.findChild<QAbstractButton *>("check_use_different_port")->setChecked(true);
        window.findChild<QSpinBox *>("spin_port")->setValue(port);
        click_and_wait_for(devices);
    }
    void disconnect() { click_and_wait_for(0); }

    MainWindow window;

private:
    void click_and_wait_for(int devices) {
        QEventLoop loop;
        QObject::connect(tree_, &DeviceTree::updated, &loop, [&] {
            if (count_rows(*tree_->model(), {}) == devices)
                loop.quit();
        });
        QTimer::singleShot(0, button_connect_, &QAbstractButton::click);
        loop.exec();
    }

    static int count_rows(const QAbstractItemModel &model, const QModelIndex &parent) {
        int count = model.rowCount(parent);
        for (int row = model.rowCount(parent) - 1; row >= 0; --row)
            count += count_rows(model, model.index(row, 0, parent));
        return count;
    }

    // Looked up before there are a thousand tabs to search.
    DeviceTree *const tree_ = window.findChild<DeviceTree *>();
    QAbstractButton *const button_connect_ = window.findChild<QAbstractButton *>("button_connect");
};

// Measures how long the GUI thread was blocked at most, as elapsed time and as CPU time. On a busy machine, the elapsed
// time also depends on other programs.
class BlockedTime {
public:
    BlockedTime() {
        timer_.callOnTimeout([this] { end_turn(); });
        timer_.setTimerType(Qt::PreciseTimer);
        timer_.start(1);
    }

    void end_turn() {
        longest = std::max(longest, seconds_since(turn_));
        longest_work = std::max(longest_work, processor_seconds(CLOCK_THREAD_CPUTIME_ID) - work_);
        turn_ = Clock::now();
        work_ = processor_seconds(CLOCK_THREAD_CPUTIME_ID);
    }

    double longest = 0, longest_work = 0;

private:
    QTimer timer_;
    Clock::time_point turn_ = Clock::now();
    double work_ = processor_seconds(CLOCK_THREAD_CPUTIME_ID);
};

inline void run_events(std::chrono::milliseconds duration) {
    QEventLoop loop;
    QTimer::singleShot(duration, &loop, &QEventLoop::quit);
    loop.exec();
}

inline double resident_mebibytes(qint64 process) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    std::string word;
    double kibibytes = 0;
    while (status >> word && word != "VmRSS:") {
    }
    status >> kibibytes;
    return kibibytes / 1024;
}
