#pragma once

#include <QFrame>

// Shows how much light a surface reflects: a mark between black (nothing) and white (4095).
class ReflectivityFrame : public QFrame {
public:
    ReflectivityFrame();

    void set_reflectivity(int reflectivity);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    int reflectivity_ = 0;
};
