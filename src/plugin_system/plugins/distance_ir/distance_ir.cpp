#include <QFile>
#include <QHBoxLayout>

#include "bindings/quorblet_distance_ir.h"
#include "core/job.h"
#include "plugin_system/messages.h"
#include "plugin_system/plugins/distance_ir/distance_plot.h"
#include "plugin_system/plugins/distance_ir/sample_points.h"
#include "widgets/file_edit.h"

namespace distance_ir {

static QByteArray read_sample_points(const QString &path) {
    constexpr int MAX_SIZE = 1 << 20; // a larger file can't be a list of sample points
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw std::invalid_argument("Could not read " + path.toStdString());
    const QByteArray text = file.read(MAX_SIZE + 1);
    if (file.error() != QFile::NoError || text.size() > MAX_SIZE)
        throw std::invalid_argument("Could not read " + path.toStdString());
    return text;
}

// Calibrates the module with the sample points in a file.
class SamplePointsRow : public QWidget {
public:
    explicit SamplePointsRow(const QuorbletDistanceIR &device)
        : device_(device), file_(new FileEdit("Open Sample Points")) {
        file_->set_label("Sample Points:");
        setFocusProxy(file_);
        auto *layout = new QHBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(file_);
        layout->addWidget(button("Save", [this] { save(); }));
    }

private:
    // Once started, the whole table is written, even if the tab is closed: a partial table would be worse.
    void save() {
        const QString path = file_->path();
        if (path.isEmpty())
            return;
        setEnabled(false);
        const auto end = [this, path] {
            file_->set_text(path);
            setEnabled(true);
        };
        const auto show_progress = in_gui_thread(this, [this](int point, int distance) {
            file_->set_text(QString("Writing sample point, value: (%1, %2)").arg(point).arg(distance));
        });
        run_job(
            this,
            [device = device_, path, show_progress] {
                const SamplingPoints points = sample_interpolate(parse_sample_points(read_sample_points(path)));
                for (int i = 0; i < NUM_VALUES; ++i) {
                    const uint16_t distance = points[size_t(i)];
                    device.set_sampling_point(i, distance);
                    show_progress(i, distance);
                }
            },
            end,
            [end](const Failure &failure) {
                end();
                show_error("Sample points", failure.text());
            });
    }

    const QuorbletDistanceIR device_;
    FileEdit *const file_;
};

static void build(MeasuringPanel &panel, const QuorbletDistanceIR &device) {
    add_distance_plot(panel, device, 100);
    panel.add_control({"Sample Points:", new SamplePointsRow(device)});
}

static const RegisterTab<MeasuringTab<QuorbletDistanceIR, build>> registered{"distance_ir"};

} // namespace distance_ir
