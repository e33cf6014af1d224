#include "oxa/settings/network_backend.h"

#include <bit>

#include <QHostAddress>

#include "oxa/board/file.h"
#include "oxa/settings/network_manager.h"
#include "oxa/settings/wicd.h"

namespace oxa {

QString to_text(const IpEdit::Address &address) {
    const auto [a, b, c, d] = address;
    return QString("%1.%2.%3.%4").arg(a).arg(b).arg(c).arg(d);
}

IpEdit::Address to_address(const QString &text) {
    const quint32 number = QHostAddress(text).toIPv4Address(); // 0 if text isn't an IPv4 address
    return {uint8_t(number >> 24), uint8_t(number >> 16), uint8_t(number >> 8), uint8_t(number)};
}

QString cidr_to_netmask(int prefix) {
    const quint64 ones = 0xffffffff00000000 >> std::clamp(prefix, 0, 32);
    return QHostAddress(quint32(ones)).toString();
}

int netmask_to_cidr(const QString &mask) {
    return std::popcount(QHostAddress(mask).toIPv4Address());
}

std::unique_ptr<NetworkBackend> NetworkBackend::make(const BoardContext &board) {
    if (board.image_version.number < std::pair(1, 10))
        return std::make_unique<WicdBackend>(board);
    return std::make_unique<NetworkManagerBackend>(board);
}

const NetworkBackend::Configs &NetworkBackend::configs() const {
    if (!configs_)
        throw std::runtime_error("The board's settings were not read");
    return *configs_;
}

QString NetworkBackend::value(int config, const QString &section, const QString &key, const QString &fallback) const {
    const KeyValues *values = configs_ ? (*configs_)[size_t(config)].find(section) : nullptr;
    return values ? values->value(key, fallback) : fallback;
}

std::function<NetworkBackend::Configs(QString &error)> NetworkBackend::reader() const {
    return [session = board_.session, traits = traits, known = configs_.value_or(Configs())](QString &error) {
        static const char *const NAMES[] = {"manager", "wireless", "wired"};
        Configs configs = known;
        for (size_t i = 0; i < configs.size(); ++i) {
            const bool is_needed = i == MANAGER || traits.needs_all_files;
            const auto fail = [&](const char *step, const QString &reason) {
                error = QString("Error %1 %2 settings file:\n\n%3").arg(step, NAMES[i], reason);
                if (is_needed)
                    throw std::runtime_error(error.toStdString());
            };
            try {
                const auto config = traits.parse(read_text_file(session, traits.paths[i]));
                config ? void(configs[i] = *config) : fail("decoding", "It has an unknown format");
            } catch (const FileError &failure) {
                if (failure.code == QuorbOXA::ERROR_CODE_DOES_NOT_EXIST && !is_needed)
                    configs[i] = {};
                else
                    fail(failure.step, failure.what());
            }
        }
        return configs;
    };
}

void NetworkBackend::set_configs(const std::optional<Configs> &configs) {
    if (configs || traits.needs_all_files) // after a failure, old settings must not be written back
        configs_ = configs;
}

} // namespace oxa
