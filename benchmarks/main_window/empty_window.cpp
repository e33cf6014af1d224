// A minimal Qt program with a main window, to which start_up.cpp compares the viewer.
#include <QApplication>
#include <QMainWindow>

int main(int argc, char **argv) {
    QApplication application(argc, argv);
    QMainWindow window;
    window.resize(950, 600);
    window.show();
    return QApplication::exec();
}
