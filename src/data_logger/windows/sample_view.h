#pragma once

#include <array>

#include <QTableView>

class SampleTable;

// Table of the samples. Columns grow with their content. The view follows new samples while it is scrolled to the end.
class SampleView : public QTableView {
public:
    explicit SampleView(SampleTable *samples);

private:
    void make_room(int first_row, int last_row);
    void copy_selection() const;

    std::array<int, 6> widths_{160, 170, 50, 110, 70, 100}; // needed by the columns; the user may set others
};
