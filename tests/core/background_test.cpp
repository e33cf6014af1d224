#include <gmock/gmock.h>

#include <future>
#include <latch>
#include <memory>
#include <semaphore>
#include <stdexcept>

#include <QtTest>

#include "bindings/ip_connection.h"
#include "bindings/quorblet_color_v2.h"
#include "core/async_call.h"
#include "core/callback_emulator.h"
#include "core/deliver.h"
#include "core/exception_reporter.h"
#include "simulator/simulator.h"
#include "tests/support/soon.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class BackgroundCalls : public testing::Test {
protected:
    BackgroundCalls() { async_start_thread(); }
    ~BackgroundCalls() override { async_stop_thread(); }

    // Callbacks arrive in the order of the calls, so this one is the last.
    void finish() {
        bool finished = false;
        async_call(&context, [] {}, [&] { finished = true; }, Ignore{}, {.can_wait = true});
        ASSERT_TRUE(soon([&] { return finished; }));
    }

    QObject context;
    std::vector<std::string> events;
};

struct Reading {
    int x, y, z;
};

[[noreturn]] void fail() {
    throw std::runtime_error("no answer");
}

} // namespace

TEST_F(BackgroundCalls, CallbacksRunInTheGuiThreadInTheOrderOfTheCalls) {
    const auto note = [this](std::string event) {
        EXPECT_EQ(QThread::currentThread(), qApp->thread());
        events.push_back(event);
    };
    async_call(&context, [] { return Reading{1, 2, 3}; }, [=](Reading r) { note(std::to_string(r.x + r.y + r.z)); });
    async_call(
        &context, fail, [=] { note("result"); }, [=](const Failure &failure) { note(failure.text().toStdString()); });
    async_call(&context, [] { return 5; }, [=] { note("without argument"); });
    async_call(&context, fail);
    finish();
    EXPECT_THAT(events, ElementsAre("6", "no answer", "without argument"));
}

TEST_F(BackgroundCalls, ReadsLetOtherCallsRunFirst) {
    std::binary_semaphore go_on(0);
    async_call(&context, [&] { go_on.acquire(); });
    const auto add = [&](const char *name, bool can_wait) {
        async_call(&context, [this, name] { events.push_back(name); }, Ignore{}, Ignore{}, {.can_wait = can_wait});
    };
    add("first question", true);
    add("first command", false);
    add("second question", true);
    add("second command", false);
    go_on.release();
    finish();
    EXPECT_THAT(events, ElementsAre("first command", "second command", "first question", "second question"));
}

TEST_F(BackgroundCalls, CommandsDoNotWaitForARunningRead) {
    std::binary_semaphore running(0), commanded(0);
    bool is_in_time = false;
    async_call(&context, [&] { running.release(), is_in_time = commanded.try_acquire_for(10s); }, Ignore{}, Ignore{},
               {.can_wait = true});
    running.acquire();
    async_call(&context, [&] { commanded.release(); });
    finish();
    EXPECT_TRUE(is_in_time);
}

TEST_F(BackgroundCalls, UnhandledFailuresAreReported) {
    std::promise<std::string> shown;
    const ExceptionReporter reporter([&](const QByteArray &report, const std::stop_token &) {
        shown.set_value(report.toStdString());
        return 0;
    });
    async_call(&context, fail, Ignore{}, Ignore{});
    async_call(&context, fail);
    finish();
    EXPECT_THAT(shown.get_future().get(), HasSubstr("no answer")); // set_value() would throw at a second report
}

TEST_F(BackgroundCalls, ARetriedCallFailsOnlyTheSecondTime) {
    for (const int failures : {1, 2}) {
        const auto call = [failures, count = 0]() mutable {
            if (count++ < failures)
                fail();
            return count;
        };
        async_call(
            &context, call, [&](int n) { events.push_back("call " + std::to_string(n)); },
            [&] { events.push_back("failed"); }, {.retry = true});
    }
    finish();
    EXPECT_THAT(events, ElementsAre("call 2", "failed"));
}

TEST_F(BackgroundCalls, ANewSessionDropsQueuedDelayedAndRunningCalls) {
    std::binary_semaphore running(0), go_on(0);
    const auto unwanted = [&] { events.push_back("callback"); };
    async_call(&context, [&] { running.release(), go_on.acquire(); }, unwanted, unwanted);
    for (int i = 0; i < 10; i++)
        async_call(&context, [&] { events.push_back("call"); }, unwanted, unwanted);
    async_call(&context, [&] { events.push_back("delayed"); }, unwanted, unwanted, {.delay = 1ms});
    running.acquire();
    async_next_session();
    go_on.release();

    bool later = false;
    async_call(&context, [] {}, [&] { later = true; }, Ignore{}, {.delay = 2ms});
    EXPECT_TRUE(soon([&] { return later; }));
    EXPECT_THAT(events, ElementsAre());
}

TEST_F(BackgroundCalls, ACallOfADestroyedTabStillRunsButItsCallbacksDont) {
    auto tab = std::make_unique<QObject>();
    std::binary_semaphore go_on(0);
    QThread *end_of_callback = nullptr;
    std::shared_ptr<void> held(nullptr, [&](void *) { end_of_callback = QThread::currentThread(); });
    async_call(
        tab.get(),
        [&] {
            go_on.acquire();
            events.push_back("written");
        },
        [this, held = std::move(held)] { events.push_back("callback"); });
    tab.reset();
    go_on.release();
    finish();
    EXPECT_THAT(events, ElementsAre("written"));
    EXPECT_EQ(end_of_callback, qApp->thread());
}

TEST_F(BackgroundCalls, NothingRunsAfterTheStop) {
    async_call(&context, [&] { events.push_back("before"); });
    async_stop_thread();
    async_call(&context, [&] { events.push_back("after"); });
    EXPECT_THAT(events, ElementsAre("before"));
    async_start_thread();
    finish();
    EXPECT_THAT(events, ElementsAre("before"));
}

TEST_F(BackgroundCalls, AFailingCallbackDoesNotStopTheNextOne) {
    async_call(&context, [] {}, [] { fail(); });
    async_call(&context, [] {}, [&] { events.push_back("next"); });
    finish();
    EXPECT_THAT(events, ElementsAre("next"));
}

TEST(Deliver, ADeliveryMadeMeanwhileWaitsForItsOwnEvent) {
    std::vector<int> order;
    deliver(qApp, [&] {
        order.push_back(1);
        deliver(qApp, [&] { order.push_back(3); });
    });
    deliver(qApp, [&] { order.push_back(2); });
    async_event_handler();
    EXPECT_THAT(order, ElementsAre(1, 2));
    QCoreApplication::processEvents();
    EXPECT_THAT(order, ElementsAre(1, 2, 3));
}

TEST(Deliver, ObjectsForAWorkerAreMadeInTheGuiThread) {
    struct Failing : QObject {
        Failing() { fail(); }
    };
    QTimer *timer = nullptr;
    Failing *failing = reinterpret_cast<Failing *>(1);
    bool done = false;
    auto worker = start_thread("worker", [&] {
        timer = create_object_in_qt_main_thread<QTimer>(qApp);
        failing = create_object_in_qt_main_thread<Failing>();
        deliver(qApp, [&] { done = true; });
    });
    EXPECT_TRUE(soon([&] { return done; }));
    worker.join();
    ASSERT_TRUE(timer);
    EXPECT_EQ(timer->thread(), qApp->thread());
    EXPECT_EQ(failing, nullptr);
    delete timer;
}

TEST(CallbackEmulator, CallsAtOnceAfterEachChangeAndThenOncePerPeriod) {
    std::vector<int> results;
    CallbackEmulator emulator(nullptr, [count = 0]() mutable { return ++count; }, [&](int n) { results.push_back(n); });
    emulator.set_period(0);
    emulator.set_period(3600'000);
    ASSERT_TRUE(soon([&] { return results.size() == 1; }));
    emulator.set_period(1800'000);
    ASSERT_TRUE(soon([&] { return results.size() == 2; }));
    QElapsedTimer timer;
    timer.start();
    emulator.set_period(20);
    ASSERT_TRUE(soon([&] { return results.size() >= 7; }));
    EXPECT_GE(timer.elapsed(), 4 * 20);
    EXPECT_THROW(emulator.set_period(-1), std::invalid_argument);
}

TEST(CallbackEmulator, AFailingGetterIsCalledAgain) {
    int errors = 0;
    CallbackEmulator emulator(nullptr, fail, Ignore{}, [&] { errors++; });
    emulator.set_period(1);
    EXPECT_TRUE(soon([&] { return errors >= 3; }));
}

TEST(CallbackEmulator, AnAnswerAfterTheStopIsDroppedEvenWhenPollingGoesOn) {
    std::binary_semaphore asked(0), answer(0);
    std::atomic<int> calls = 0;
    std::vector<int> results;
    CallbackEmulator emulator(
        nullptr,
        [&] {
            const int call = ++calls;
            if (call == 1)
                asked.release(), answer.acquire();
            return call;
        },
        [&](int call) { results.push_back(call); });
    emulator.set_period(3600'000);
    asked.acquire();
    emulator.set_period(0); // returns while the getter is still running
    emulator.set_period(3600'000);
    answer.release();
    ASSERT_TRUE(soon([&] { return !results.empty(); }));
    CallbackEmulator::join_all();
    QCoreApplication::processEvents();
    EXPECT_THAT(results, ElementsAre(2));
}

// When a device restarts, its tab is restarted or replaced, while the old tab's pollers still wait for an answer.
TEST(CallbackEmulator, NoThreadsPileUpForASilentDeviceThatKeepsRestarting) {
    Simulator simulator;
    simulator.plug<QuorbletColorV2>("abc").misbehave({.silent = true});
    IPConnection connection;
    connection.connect("127.0.0.1", simulator.port());
    connection.set_timeout(60);
    CallbackEmulator::join_all();

    constexpr int POLLERS = 3;
    for (size_t tabs = 1; tabs <= 10; tabs++) {
        const QuorbletColorV2 device("abc", connection);
        std::vector<std::unique_ptr<CallbackEmulator>> pollers;
        for (int i = 0; i < POLLERS; i++) {
            const auto getter = [device] { return device.get_illuminance(); };
            pollers.push_back(std::make_unique<CallbackEmulator>(nullptr, getter, Ignore{}));
            pollers.back()->set_period(100);
        }
        ASSERT_TRUE(simulator.wait_for([&] { return simulator.requests().size() == tabs; }));
        for (const auto &poller : pollers) {
            poller->set_period(0);
            poller->set_period(100);
        }
    }
    const auto few_threads_are_left = [] {
        CallbackEmulator::join_ended();
        return CallbackEmulator::thread_count() <= POLLERS;
    };
    EXPECT_TRUE(soon(few_threads_are_left));

    const QuorbletColorV2 newest("abc", connection); // ends the remaining threads
    CallbackEmulator::join_all();
}
