#include <deque>

#include <QApplication>
#include <QButtonGroup>
#include <QGroupBox>
#include <QScrollArea>
#include <QScrollBar>
#include <QToolButton>
#include <QVBoxLayout>

#include "bindings/quorblet_thermal_imaging.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/parts/detached_view.h"
#include "plugin_system/parts/form_place.h"
#include "plugin_system/plugins/thermal_imaging/thermal_image.h"
#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"
#include "widgets/readable_color.h"
#include "widgets/value_row.h"

namespace thermal_imaging {

// Images per second, averaged over the last ten.
class FrameRate {
public:
    void clear() { times_.clear(); }
    QString add(std::chrono::steady_clock::time_point now) {
        times_.push_back(now);
        if (times_.size() > FPS_AVERAGE_LENGTH)
            times_.pop_front();
        if (times_.size() < FPS_AVERAGE_LENGTH)
            return "...";
        const std::chrono::duration<double> time = times_.back() - times_.front();
        return fixed((FPS_AVERAGE_LENGTH - 1) / time.count(), 1);
    }

private:
    static constexpr size_t FPS_AVERAGE_LENGTH = 10;
    std::deque<std::chrono::steady_clock::time_point> times_;
};

// Shows the statistics, which are read after each image.
class Statistics {
public:
    using Values = QuorbletThermalImaging::Statistics;

    Statistics(QGroupBox *spotmeter, QGroupBox *radiometry, QGroupBox *status) {
        const auto add_temperature = [](QGroupBox *group, const QString &label) {
            return add_value_row(form_layout(group), label, UNKNOWN, "°C");
        };
        for (const char *name : {"Minimum", "Mean", "Maximum"})
            spotmeter_.push_back(add_temperature(spotmeter, QString("Temperature %1:").arg(name)));
        pixel_count_ = add_value_row(form_layout(spotmeter), "Pixel Count", UNKNOWN);
        for (const char *name : {"Focal Plain Array", "Focal Plain Array @FFC", "Housing", "Housing @FFC"})
            camera_.push_back(add_temperature(radiometry, QString("Temperature %1:").arg(name)));
        ffc_ = add_value_row(form_layout(status), "Flat Field Correction State:", UNKNOWN);
        for (const char *name : {"Shutter Lockout:", "Over-Temperature Shut-Down Imminent:"})
            warnings_.push_back(add_value_row(form_layout(status), name, UNKNOWN));
    }

    void show(const Values &values) {
        const auto &[mean, maximum, minimum, count] = values.spotmeter_statistics;
        spotmeter_[0]->setText(kelvin_to_degstr(minimum, values.resolution));
        spotmeter_[1]->setText(kelvin_to_degstr(mean, values.resolution));
        spotmeter_[2]->setText(kelvin_to_degstr(maximum, values.resolution));
        pixel_count_->setText(QString::number(count));
        // The temperatures of the camera itself always have the finer resolution.
        for (size_t i = 0; i < camera_.size(); ++i)
            camera_[i]->setText(
                kelvin_to_degstr(values.temperatures[i], QuorbletThermalImaging::RESOLUTION_0_TO_655_KELVIN));

        static constexpr struct {
            const char *text, *color;
        } FFC_STATES[] = {
            {"Never Commanded", nullptr}, {"Imminent", nullptr}, {"In Progress", "orange"}, {"Complete", "green"}};
        if (values.ffc_status < std::size(FFC_STATES))
            show(ffc_, FFC_STATES[values.ffc_status].text, FFC_STATES[values.ffc_status].color);
        for (size_t i = 0; i < warnings_.size(); ++i)
            values.temperature_warning[i] ? show(warnings_[i], "Yes", "red") : show(warnings_[i], "No", "green");
    }

private:
    static constexpr const char *UNKNOWN = "TBD";

    static void show(QLabel *label, const QString &text, const char *color) {
        label->setText(text);
        set_text_color(label, color);
    }

    std::vector<QLabel *> spotmeter_, camera_, warnings_;
    QLabel *pixel_count_, *ffc_;
};

class ThermalImaging final : public DeviceTab<QuorbletThermalImaging> {
public:
    ThermalImaging(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

private:
    QLayout *make_image_column();
    void add_high_contrast_settings(QGroupBox *group);
    void add_spotmeter_settings(QGroupBox *group);
    void add_range(QGroupBox *group);
    template <class Record, class F>
    void add_roi(QGroupBox *group, RoiKind kind, SettingsGroup<Record> *settings, F corners_of);
    void update_selecting();

    void start_stream();
    void stop_stream();
    void write_image_transfer_config();
    template <class Pixel, class F> void on_image(Callback<std::optional<std::vector<Pixel>>> callback, F show);
    void read_statistics();

    void stop() override;

    Picture *const picture_;
    std::array<QToolButton *, 2> select_; // by RoiKind
    DetachedView *detached_;
    QComboBox *image_kind_;
    QLabel *fps_;
    FrameRate frame_rate_;
    std::optional<Statistics> statistics_;
    bool statistics_awaited_ = false;
    bool streaming_ = false;
    QTimer write_again_;
    // The module's setting before the stream, to be restored. Used only by the tab's queued calls, which run in order.
    const std::shared_ptr<std::optional<int>> previous_image_transfer_config_ = std::make_shared<std::optional<int>>();
};

ThermalImaging::ThermalImaging(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
    : DeviceTab(ipcon, std::move(info)), picture_(new Picture(this)) {
    auto *groups = new QWidget;
    auto *group_column = new QVBoxLayout(groups);
    group_column->setContentsMargins(0, 0, 0, 0);
    const auto add_group = [group_column](const QString &title) {
        auto *group = named(new QGroupBox(title), title);
        form_layout(group)->setRowWrapPolicy(QFormLayout::WrapLongRows);
        group_column->addWidget(group);
        return group;
    };
    QGroupBox *high_contrast = add_group("High Contrast Image Configuration");
    QGroupBox *spotmeter = add_group("Spotmeter");
    QGroupBox *radiometry = add_group("Radiometry");
    QGroupBox *status = add_group("Status");
    group_column->addStretch();
    add_high_contrast_settings(high_contrast);
    add_spotmeter_settings(spotmeter);
    add_range(radiometry);
    statistics_.emplace(spotmeter, radiometry, status);

    auto *scroll_area = new QScrollArea;
    scroll_area->setWidgetResizable(true);
    scroll_area->setWidget(groups);
    scroll_area->setFrameShape(QFrame::NoFrame);
    scroll_area->viewport()->setAutoFillBackground(false);
    groups->setAutoFillBackground(false); // keep the colour of the tab widget's page
    scroll_area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scroll_area->setMinimumWidth(groups->minimumSizeHint().width() +
                                 scroll_area->verticalScrollBar()->sizeHint().width());
    auto *columns = new QHBoxLayout(this);
    columns->addWidget(scroll_area, 1);
    columns->addLayout(make_image_column());

    write_again_.setSingleShot(true);
    connect(&write_again_, &QTimer::timeout, this, &ThermalImaging::write_image_transfer_config);
    connect(image_kind_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this, high_contrast] {
        const bool is_high_contrast =
            image_kind_->currentData() == QuorbletThermalImaging::IMAGE_TRANSFER_CALLBACK_HIGH_CONTRAST_IMAGE;
        high_contrast->setVisible(is_high_contrast);
        if (!is_high_contrast)
            select_[AGC_ROI]->setChecked(false);
        frame_rate_.clear();
        write_image_transfer_config();
    });
    connect(detached_, &DetachedView::started, this, &ThermalImaging::start_stream);
    connect(detached_, &DetachedView::stopped, this, &ThermalImaging::stop_stream);
}

QLayout *ThermalImaging::make_image_column() {
    auto *view = new ThermalView(*picture_);
    detached_ = new DetachedView(
        *this, {"Detach Thermal Image", "Thermal Image - Thermal Imaging Quorblet", {0, 0}, {500, 500}},
        [this] { return new ResizableThermalView(*picture_); });

    auto *form = new QFormLayout;
    auto *scale_factor =
        add_row(form, "Scale Factor:", choice_of_values({{"1x", 5}, {"1.5x", 7}, {"2x", 9}, {"2.5x", 11}, {"3x", 13}}));
    connect(scale_factor, qOverload<int>(&QComboBox::currentIndexChanged), view,
            [=] { view->set_image_pixel_size(scale_factor->currentData().toInt()); });
    auto *palette = add_row(form, "Color Palette:", choice({"Standard", "Greyscale", "Hot Cold"}));
    connect(palette, qOverload<int>(&QComboBox::currentIndexChanged), picture_, &Picture::set_palette);
    image_kind_ = add_row(form, "Image:",
                          choice_of_values({{"High Contrast Image (9 FPS)",
                                             QuorbletThermalImaging::IMAGE_TRANSFER_CALLBACK_HIGH_CONTRAST_IMAGE},
                                            {"Linear Temperature Image (4.5 FPS)",
                                             QuorbletThermalImaging::IMAGE_TRANSFER_CALLBACK_TEMPERATURE_IMAGE}}));
    auto *interpolation = add_row(form, "Interpolation:", choice({"Smooth (Bilinear)", "None (Nearest Neighbor)"}));
    connect(interpolation, qOverload<int>(&QComboBox::currentIndexChanged), picture_,
            [this](int index) { picture_->set_smooth(index == 0); });
    form->setVerticalSpacing(3); // lets everything fit into the initial window

    fps_ = named(new FixedSizeLabel("..."), "FPS:");
    auto *below_view = new QHBoxLayout;
    below_view->addWidget(detached_->button(), 1);
    below_view->addWidget(new QLabel("FPS:"));
    below_view->addWidget(fps_);

    auto *column = new QVBoxLayout;
    column->setSpacing(3);
    column->addWidget(view);
    column->addLayout(below_view);
    column->addLayout(form);
    column->addStretch();
    return column;
}

void ThermalImaging::add_high_contrast_settings(QGroupBox *group) {
    using Config = QuorbletThermalImaging::HighContrastConfig;
    auto *settings = new SettingsGroup<Config>(*this,
                                               access(device, &QuorbletThermalImaging::get_high_contrast_config,
                                                      &QuorbletThermalImaging::set_high_contrast_config),
                                               place_in(group), {.on_failure = OnFailure::count});
    add_roi(group, AGC_ROI, settings, [](auto &config) -> auto & { return config.region_of_interest; });
    settings->add(
                "High Clip Limit:", [](Config &config) -> auto & { return config.clip_limit[0]; }, number(0, 4800, 0))
        ->add(
            "Low Clip Limit:", [](Config &config) -> auto & { return config.clip_limit[1]; }, number(0, 1024, 0))
        ->add("Dampening Factor:", &Config::dampening_factor, number(0, 256, 0))
        ->add("Empty Counts:", &Config::empty_counts, number(0, 16383, 0));
}

void ThermalImaging::add_spotmeter_settings(QGroupBox *group) {
    auto *settings = new SettingsGroup<Roi::Corners>(
        *this,
        access(device, &QuorbletThermalImaging::get_spotmeter_config, &QuorbletThermalImaging::set_spotmeter_config),
        {}, {.on_failure = OnFailure::count});
    add_roi(group, SPOTMETER_ROI, settings, [](auto &corners) -> auto & { return corners; });
}

void ThermalImaging::add_range(QGroupBox *group) {
    auto *range = choice({"-10 to 450°C", "-10 to 140°C"});
    connect(range, qOverload<int>(&QComboBox::currentIndexChanged), picture_, &Picture::wait_for_minmax);
    (new SettingsGroup<uint8_t>(
         *this, access(device, &QuorbletThermalImaging::get_resolution, &QuorbletThermalImaging::set_resolution),
         place_in(group), {.write_back = WriteBack::changed}))
        ->add("Range:", range);
}

// Adds a region that the user can select on the picture. corners_of returns a reference to it in the settings.
template <class Record, class F>
void ThermalImaging::add_roi(QGroupBox *group, RoiKind kind, SettingsGroup<Record> *settings, F corners_of) {
    auto *text = named(new FixedSizeLabel("TBD"), "Region of Interest:");
    auto *select = select_[kind] = named(new QToolButton, "Select");
    select->setText("Select");
    select->setCheckable(true);
    connect(select, &QToolButton::toggled, this, &ThermalImaging::update_selecting);
    forbid(select, settings, true);

    auto *row = new QHBoxLayout;
    row->addWidget(text);
    row->addWidget(select);
    row->addStretch();
    form_layout(group)->addRow("Region of Interest:", row);

    settings->follow([=, this](const Record &record) {
        forbid(select, settings, false);
        // Keep the region if only the order of its corners differs.
        const Roi::Corners &corners = corners_of(record);
        if (const auto &roi = picture_->roi(kind); !roi || roi->for_device() != corners)
            picture_->set_roi(kind, Roi::from_device(corners));
        const auto &[from, to] = *picture_->roi(kind);
        text->setText(
            QString("from <b>[%1, %2]</b> to <b>[%3, %4]</b>").arg(from.x()).arg(from.y()).arg(to.x()).arg(to.y()));
    });
    connect(picture_, &Picture::selected, settings, [=](RoiKind selected, const Roi &roi) {
        if (selected != kind)
            return;
        select->setChecked(false);
        settings->edit([&](Record &record) { corners_of(record) = roi.for_device(); });
    });
}

void ThermalImaging::update_selecting() {
    const bool was_selecting = picture_->selecting().has_value();
    std::optional<RoiKind> selecting;
    for (const RoiKind kind : {SPOTMETER_ROI, AGC_ROI}) {
        if (select_[kind]->isChecked())
            selecting = kind;
    }
    picture_->set_selecting(selecting);
    if (selecting && !was_selecting)
        QApplication::setOverrideCursor(Qt::CrossCursor);
    else if (!selecting && was_selecting)
        QApplication::restoreOverrideCursor();
}

void ThermalImaging::stop() {
    for (QToolButton *select : select_)
        select->setChecked(false);
}

void ThermalImaging::start_stream() {
    streaming_ = true;
    frame_rate_.clear();
    on_image(device.CALLBACK_HIGH_CONTRAST_IMAGE,
             [this](const std::vector<uint8_t> &image) { picture_->show_high_contrast_image(image); });
    on_image(device.CALLBACK_TEMPERATURE_IMAGE,
             [this](const std::vector<uint16_t> &image) { picture_->show_temperature_image(image); });
    write_image_transfer_config();
}

void ThermalImaging::write_image_transfer_config() {
    if (!streaming_)
        return;
    queue_for(
        this,
        [device = device, config = image_kind_->currentData().toInt(), previous = previous_image_transfer_config_] {
            if (!*previous)
                *previous = device.get_image_transfer_config();
            device.set_image_transfer_config(config);
        },
        Ignore{}, OnFailure::count, [this] { write_again_.start(1000); });
}

void ThermalImaging::stop_stream() {
    streaming_ = false;
    device.register_callback(device.CALLBACK_HIGH_CONTRAST_IMAGE, {});
    device.register_callback(device.CALLBACK_TEMPERATURE_IMAGE, {});
    queue([device = device, previous = previous_image_transfer_config_] {
        if (!*previous)
            return;
        device.set_image_transfer_config(**previous);
        previous->reset(); // not reached without a connection, so a later stop restores it
    });
}

template <class Pixel, class F>
void ThermalImaging::on_image(Callback<std::optional<std::vector<Pixel>>> callback, F show) {
    on_callback(callback, [this, show](const std::optional<std::vector<Pixel>> &image) {
        fps_->setText(frame_rate_.add(std::chrono::steady_clock::now()));
        if (!image || image->size() != IMAGE_WIDTH * IMAGE_HEIGHT)
            return; // a part of the image was lost
        show(*image);
        read_statistics();
    });
}

void ThermalImaging::read_statistics() {
    if (std::exchange(statistics_awaited_, true))
        return;
    read_for(
        this, [device = device] { return device.get_statistics(); },
        [this](const Statistics::Values &values) {
            statistics_awaited_ = false;
            picture_->set_resolution(values.resolution);
            statistics_->show(values);
        },
        OnFailure::count, [this] { statistics_awaited_ = false; });
}

static const RegisterTab<ThermalImaging> registered{"thermal_imaging"};

} // namespace thermal_imaging
