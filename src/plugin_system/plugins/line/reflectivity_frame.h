#pragma once

#include <QFrame>

// Shows the reflectivity of a surface as a mark on a scale from black (0) to white (4095).
class ReflectivityFrame : public QFrame {
public:
    ReflectivityFrame();

    void set_reflectivity(int reflectivity);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    int reflectivity_ = 0;
};
