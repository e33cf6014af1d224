#pragma once

#include <array>

#include <QTableView>

class SampleTable;

// Shows the samples: as wide as they need, the newest as long as the user looks at the end.
class SampleView : public QTableView {
public:
    explicit SampleView(SampleTable *samples);

private:
    void make_room(int first_row, int last_row);
    void copy_selection() const;

    std::array<int, 6> widths_{160, 170, 50, 110, 70, 100}; // that the columns need; the user may have others
};
