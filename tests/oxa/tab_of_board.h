#pragma once

#include <gtest/gtest.h>

#include "bindings/quorb_oxa.h"
#include "simulator/oxa/board.h"
#include "tests/support/print_qt.h"
#include "tests/support/tab_bench.h"

// The tab of a simulated board.
struct OxaTab : testing::Test {
    // Opens the tab, waits until the board's image is known, and shows the page with this object name.
    PluginBase *open(const char *page = "tab_overview") {
        tab = bench.open("oxa");
        pages = tab->findChild<QTabWidget *>("tab_widget");
        EXPECT_TRUE(bench.wait_for([&] { return pages->isVisible(); }));
        pages->setCurrentWidget(find<QWidget>(page));
        return tab;
    }

    template <class W> W *find(const QString &name) const { return tab->findChild<W *>(name); }

    // Makes a script print text compressed, as the tab expects it.
    void set_packed_output(const std::string &script, const std::string &text) {
        const QByteArray packed = qCompress(QByteArray::fromStdString(text)).mid(4); // without Qt's size prefix
        board.set_run(script, {.output = packed.toStdString()});
    }

    // Waits until the tab runs no script any more.
    void wait_for_scripts() {
        EXPECT_TRUE(board.wait_for([this] {
            return std::ranges::none_of(board.objects(), [](const simulated_oxa::LiveObject &object) {
                return object.type == QuorbOXA::OBJECT_TYPE_PROCESS && object.references > 0;
            });
        }));
    }

    TabBench bench;
    simulated_oxa::Board &board = simulated_oxa::Board::of(bench.simulator.plug<QuorbOXA>("oxa"));
    PluginBase *tab = nullptr;
    QTabWidget *pages = nullptr;
};
