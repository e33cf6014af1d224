#include "main_window/quorb_viewer.h"

#include <clocale>

#include "core/failure.h"
#include "widgets/combo_name_filter.h"
#include "widgets/utilities.h"
#include "widgets/wheel_filter.h"
#include "widgets/window_filter.h"

QuorbViewer::QuorbViewer(int &argc, char **argv) : QApplication(argc, argv) {
    std::setlocale(LC_NUMERIC, "C"); // Qt sets the user's locale, with which C functions may write "1,5"
    new ComboNameFilter(this);
    new WheelFilter(this);
    new WindowFilter(this);
    setWindowIcon(load_pixmap("quorbv-icon.png"));
}

bool QuorbViewer::notify(QObject *receiver, QEvent *event) {
    bool result = false;
    guard([&] { result = QApplication::notify(receiver, event); });
    return result;
}
