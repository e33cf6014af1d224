#include "plugin_system/plugins/rs485/modbus_log.h"

#include <map>

#include <QHeaderView>
#include <QLocale>
#include <QTime>

#include "bindings/quorblet_rs485.h"
#include "plugin_system/messages.h"
#include "plugin_system/plugin_base.h"
#include "widgets/follow_end.h"

namespace rs485 {

constexpr int KEPT_ROWS = 10'000; // a busy bus may run for days
constexpr int MARGIN = 10;        // of a text in its cell
constexpr QColor ERROR_COLOR(255, 127, 127);

static QString exception_text(int code) {
    using Dev = QuorbletRS485;
    static const std::map<int, QString> MODBUS_ERRORS = {
        {Dev::EXCEPTION_CODE_TIMEOUT, "Request timeout"},
        {Dev::EXCEPTION_CODE_ILLEGAL_FUNCTION, "Received illegal function code"},
        {Dev::EXCEPTION_CODE_ILLEGAL_DATA_ADDRESS, "Received illegal data address"},
        {Dev::EXCEPTION_CODE_ILLEGAL_DATA_VALUE, "Received illegal data value"},
        {Dev::EXCEPTION_CODE_SLAVE_DEVICE_FAILURE, "Slave device failure"},
        {Dev::EXCEPTION_CODE_ACKNOWLEDGE, "Slave device acknowledged"},
        {Dev::EXCEPTION_CODE_SLAVE_DEVICE_BUSY, "Slave device busy"},
        {Dev::EXCEPTION_CODE_MEMORY_PARITY_ERROR, "Slave device detected memory parity error"},
        {Dev::EXCEPTION_CODE_GATEWAY_PATH_UNAVAILABLE, "Gateway path unavailable"},
        {Dev::EXCEPTION_CODE_GATEWAY_TARGET_DEVICE_FAILED_TO_RESPOND, "Gateway target device failed to respond"},
        {EXCEPTION_CODE_STREAM_OUT_OF_SYNC, "Stream out of sync."},
        {EXCEPTION_CODE_DEVICE_TIMEOUT, "Quorblet communication timeout."},
    };
    const auto text = MODBUS_ERRORS.find(code);
    return text == MODBUS_ERRORS.end() ? QString::number(code) : text->second;
}

template <class T, class F> static QString join(const std::vector<T> &values, F to_text) {
    QStringList texts;
    for (const T value : values)
        texts += to_text(value);
    return texts.join(' ');
}

QString modbus_data(const std::vector<bool> &coils) {
    return join(coils, [](bool coil) { return coil ? "True" : "False"; });
}

QString modbus_data(const std::vector<uint16_t> &registers) {
    return join(registers, [](uint16_t value) { return QString::asprintf("%04X", value); });
}

void report_failure(PluginBase &tab, const Failure &failure) {
    if (failure.is(Error::TIMEOUT))
        tab.increase_error_count();
    else if (failure.is_error())
        show_error(tab.name(), failure.text());
}

ModbusLog::ModbusLog(Side side) : side_(side) {
    QStringList header = {"Time", "Request ID", "Slave Address", "Function", "Entity Number", "Count", "Data [Hex]"};
    if (side == Side::slave)
        header.removeAt(2);
    setObjectName(side == Side::master ? "tree_master_log" : "tree_slave_log");
    setAccessibleName("Modbus Messages");
    setModel(&model_);
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setEditTriggers(NoEditTriggers);
    follow_end(this);

    const ModbusEvent usual = {false, 255, "Master (self)", READ_COILS.name, 465'536, 65'535};
    add(usual);
    model_.setHorizontalHeaderLabels(header);
    for (int column = 0; column < header.size(); ++column)
        resizeColumnToContents(column);
    this->header()->setStretchLastSection(false); // columns grow with their texts, which may list 2000 coils
    clear();
}

void ModbusLog::clear() {
    model_.setRowCount(0);
    resizeColumnToContents(model_.columnCount() - 1);
}

void ModbusLog::add(const ModbusEvent &event) {
    const auto number = [](std::optional<int> value, const char *format = "%d") {
        return value ? QString::asprintf(format, *value) : "?";
    };
    QStringList texts = {QLocale::c().toString(QTime::currentTime(), "HH:mm:ss"),
                         number(event.request_id),
                         event.slave_address,
                         event.function + (event.is_request ? " Request" : " Response"),
                         number(event.address, "%06d"),
                         number(event.count),
                         event.exception_code == 0 ? event.data : exception_text(event.exception_code)};
    if (side_ == Side::slave)
        texts.removeAt(2);

    const bool is_ours = event.is_request == (side_ == Side::master);
    const QBrush background = event.exception_code != 0 ? QBrush(ERROR_COLOR)
                              : is_ours                 ? palette().brush(QPalette::Window)
                                                        : QBrush();
    QList<QStandardItem *> row;
    for (const QString &text : texts) {
        row += new QStandardItem(text);
        row.last()->setBackground(background);
        if (event.exception_code != 0)
            row.last()->setForeground(Qt::black); // readable in dark themes too
    }
    model_.appendRow(row);
    // Faster than resizeColumnToContents(), which would measure all visible rows each time.
    for (int column = 0; column < texts.size(); ++column) {
        const int width = MARGIN + fontMetrics().horizontalAdvance(texts[column]);
        setColumnWidth(column, std::max(columnWidth(column), width));
    }
    if (model_.rowCount() > KEPT_ROWS) {
        if (currentIndex().row() == 0)
            setCurrentIndex({}); // otherwise the view jumps to the next row
        model_.removeRow(0);
    }
}

} // namespace rs485
