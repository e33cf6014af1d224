// Measures the time from the start of the viewer's process until its window shows something, compared with a Qt program
// that has only an empty window.
#include <chrono>
#include <memory>

#include <benchmark/benchmark.h>
#include <xcb/xcb.h>

#include <QCoreApplication>
#include <QProcess>

#include "benchmarks/main_window/viewer.h"

namespace {

constexpr int WINDOW_WIDTH = 950; // of both programs; the splash screen is smaller

template <class T> std::unique_ptr<T, decltype(&std::free)> take(T *reply) {
    return {reply, &std::free};
}

// Observes the windows of other programs on the X server.
class Screen {
public:
    Screen() {
        if (!is_there())
            return;
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(connection_.get())).data->root;
        const uint32_t events = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
        xcb_change_window_attributes(connection_.get(), root, XCB_CW_EVENT_MASK, &events);
        xcb_flush(connection_.get());
    }

    bool is_there() const { return !xcb_connection_has_error(connection_.get()); }

    void wait_for_painted_window() {
        while (const auto event = take(xcb_wait_for_event(connection_.get()))) {
            if ((event->response_type & 0x7f) != XCB_MAP_NOTIFY)
                continue;
            const xcb_window_t window = reinterpret_cast<const xcb_map_notify_event_t &>(*event).window;
            const auto geometry =
                take(xcb_get_geometry_reply(connection_.get(), xcb_get_geometry(connection_.get(), window), nullptr));
            if (!geometry || geometry->width < WINDOW_WIDTH)
                continue;
            while (is_black(window, 10, int16_t(geometry->height - 10))) {
            }
            return;
        }
    }

private:
    bool is_black(xcb_window_t window, int16_t x, int16_t y) {
        const auto image = take(xcb_get_image_reply(
            connection_.get(),
            xcb_get_image(connection_.get(), XCB_IMAGE_FORMAT_Z_PIXMAP, window, x, y, 1, 1, 0xffffff), nullptr));
        return image && *reinterpret_cast<const uint32_t *>(xcb_get_image_data(image.get())) == 0;
    }

    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> connection_{xcb_connect(nullptr, nullptr),
                                                                                   &xcb_disconnect};
};

struct Cost {
    double seconds = 0, mebibytes = 0;
};

Cost start(const QString &program) {
    Screen screen;
    QProcess process;
    const auto begin = Clock::now();
    process.start(QCoreApplication::applicationDirPath() + '/' + program, QStringList());
    screen.wait_for_painted_window();
    const Cost cost{std::chrono::duration<double>(Clock::now() - begin).count(),
                    resident_mebibytes(process.processId())};
    process.terminate();
    process.waitForFinished();
    return cost;
}

void start_up(benchmark::State &state) {
    if (!Screen().is_there())
        return state.SkipWithError("needs an X server, such as that of xvfb-run");
    Cost viewer, empty;
    for (auto _ : state) {
        const Cost one = start("quorbv"), other = start("empty_window");
        viewer = {viewer.seconds + one.seconds, one.mebibytes};
        empty = {empty.seconds + other.seconds, other.mebibytes};
        state.SetIterationTime(one.seconds);
    }
    state.counters["empty_ms"] = 1000 * empty.seconds / double(state.iterations());
    state.counters["viewer/empty"] = viewer.seconds / empty.seconds;
    state.counters["MiB"] = viewer.mebibytes;
    state.counters["empty_MiB"] = empty.mebibytes;
}
BENCHMARK(start_up)->Iterations(20)->UseManualTime()->Unit(benchmark::kMillisecond);

} // namespace
