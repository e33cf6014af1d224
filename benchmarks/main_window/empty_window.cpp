// The least that a Qt program with a main window can be.
#include <QApplication>
#include <QMainWindow>

int main(int argc, char **argv) {
    QApplication application(argc, argv);
    QMainWindow window;
    window.resize(950, 600);
    window.show();
    return QApplication::exec();
}
