#pragma once

#include <functional>
#include <memory>
#include <semaphore>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QComboBox>
#include <QMessageBox>
#include <QTabWidget>
#include <QTest>
#include <QTreeView>

#include "core/job.h"
#include "main_window/main_window.h"
#include "simulator/simulator.h"
#include "tests/support/print_qt.h"
#include "tests/support/soon.h"

// Finds no updates.
struct FakeSearch : UpdateSearch {
    void start() override {}
    void stop() override {}
    void fetch_now() override {}
};

// A job that has to clean up on a device, and takes until this object is destroyed.
class SlowCleanUp {
public:
    explicit SlowCleanUp(QObject *context) {
        run_job(context, [state = state_] {
            require_clean_up();
            state->running.release();
            state->end.acquire();
        });
        state_->running.acquire();
    }
    ~SlowCleanUp() { state_->end.release(); }

private:
    struct State {
        std::binary_semaphore running{0}, end{0};
    };
    const std::shared_ptr<State> state_ = std::make_shared<State>();
};

// The real main window and a simulated daemon. Starts without settings, and doesn't search for updates.
class WindowTest : public testing::Test {
protected:
    WindowTest();

    void open(const ServerAccess &server = {.make_update_search = [](auto) { return std::make_unique<FakeSearch>(); }});
    // Connects like a user, and waits for the devices.
    void connect_to_simulator(int expected_devices);

    // Prefers the visible widget, because some names exist in every tab.
    template <class Widget> Widget *find(const QString &name) {
        const auto widgets = window->findChildren<Widget *>(name);
        for (Widget *widget : widgets) {
            if (widget->isVisible())
                return widget;
        }
        if (widgets.isEmpty())
            throw std::runtime_error("no widget " + name.toStdString());
        return widgets.first();
    }
    void click(const QString &button) { QTest::mouseClick(find<QWidget>(button), Qt::LeftButton); }
    void type(const QString &field, const QString &text);
    QString text(const QString &button) { return find<QAbstractButton>(button)->text(); }
    QString status();

    // Returns the rows of a tree as displayed: indentation, then the cells.
    QStringList rows(const QString &tree = "tree_devices");
    QStringList tabs();

    // Closes the open message box and returns its text.
    QString take_message();

    Simulator simulator;
    std::unique_ptr<MainWindow> window;
};

#define EXPECT_SOON(condition) EXPECT_TRUE(soon([&] { return (condition); })) << #condition
