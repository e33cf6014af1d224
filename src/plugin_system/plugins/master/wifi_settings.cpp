#include "plugin_system/plugins/master/wifi_settings.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "plugin_system/parts/access.h"

namespace master {

namespace {

using Certificate = QuorbMaster::WifiCertificate;
using namespace std::chrono_literals;

// Two of the slots for certificates store the username and the password.
constexpr std::uint16_t USERNAME_SLOT = 65535, PASSWORD_SLOT = 65534;
constexpr std::uint16_t SLOTS_PER_CERTIFICATE = 10'000;
constexpr std::size_t CHUNK_SIZE = std::tuple_size_v<decltype(Certificate::data)>;

std::string read_text(const QuorbMaster &master, std::uint16_t slot) {
    const Certificate text = master.get_wifi_certificate(slot);
    const auto length = std::min<std::size_t>(text.data_length, CHUNK_SIZE);
    return {text.data.begin(), text.data.begin() + std::ptrdiff_t(length)};
}

Certificate to_chunk(std::string_view bytes) {
    Certificate chunk{};
    std::ranges::copy(bytes, chunk.data.begin());
    chunk.data_length = std::uint8_t(bytes.size());
    return chunk;
}

bool save_text(const QuorbMaster &master, std::uint16_t slot, const std::string &text) {
    const Certificate chunk = to_chunk(text);
    master.set_wifi_certificate(slot, chunk.data, chunk.data_length);
    return read_text(master, slot) == text;
}

bool upload(const QuorbMaster &master, std::uint16_t first_slot, const std::string &certificate,
            const UploadProgress &progress) {
    std::vector<Certificate> chunks;
    for (std::size_t start = 0; start < certificate.size(); start += CHUNK_SIZE)
        chunks.push_back(to_chunk(std::string_view(certificate).substr(start, CHUNK_SIZE)));

    for (std::size_t i = 0; i < chunks.size(); ++i) {
        progress("Saving Certificate...", double(i) / double(chunks.size()));
        std::this_thread::sleep_for(10ms); // time for the extension to store the previous chunk
        master.set_wifi_certificate(first_slot + i, chunks[i].data, chunks[i].data_length);
    }
    std::this_thread::sleep_for(100ms);
    for (std::size_t i = 0; i < chunks.size(); ++i) {
        progress("Verifying Certificate...", double(i) / double(chunks.size()));
        if (master.get_wifi_certificate(first_slot + i).data != chunks[i].data)
            return false;
    }
    return true;
}

bool save_certificates(const QuorbMaster &master, const std::array<std::string, 3> &certificates,
                       const UploadProgress &progress) {
    std::uint16_t first_slot = 0;
    for (const std::string &certificate : certificates) {
        if (!certificate.empty() && !upload(master, first_slot, certificate, progress))
            return false;
        first_slot += SLOTS_PER_CERTIFICATE;
    }
    return true;
}

void write(const QuorbMaster &master, const Version &firmware, const WifiSettings &settings,
           const std::optional<std::string> &new_key) {
    master.set_wifi_power_mode(settings.power_mode);
    access(master, &QuorbMaster::get_wifi_encryption, &QuorbMaster::set_wifi_encryption).write(settings.encryption);
    access(master, &QuorbMaster::get_wifi_configuration, &QuorbMaster::set_wifi_configuration)
        .write(settings.configuration);
    if (firmware >= LONG_KEY_FIRMWARE && new_key)
        master.set_long_wifi_key(*new_key);
    if (firmware >= HOSTNAME_FIRMWARE)
        master.set_wifi_hostname(settings.hostname);
    if (firmware >= SECRET_FIRMWARE)
        master.set_wifi_authentication_secret(settings.secret);
}

bool is_stored(const QuorbMaster &master, const Version &firmware, const WifiSettings &settings) {
    const std::uint8_t power_mode = master.get_wifi_power_mode();
    QuorbMaster::WifiEncryption encryption = master.get_wifi_encryption();
    encryption.key = settings.encryption.key; // can't be read back
    return power_mode == settings.power_mode && encryption == settings.encryption &&
           master.get_wifi_configuration() == settings.configuration &&
           (firmware < HOSTNAME_FIRMWARE || master.get_wifi_hostname() == settings.hostname) &&
           (firmware < SECRET_FIRMWARE || master.get_wifi_authentication_secret() == settings.secret);
}

bool save_credentials(const QuorbMaster &master, const WifiSettings &settings) {
    return settings.encryption.encryption != QuorbMaster::WIFI_ENCRYPTION_WPA_ENTERPRISE ||
           (save_text(master, USERNAME_SLOT, settings.username) && save_text(master, PASSWORD_SLOT, settings.password));
}

bool save_domain(const QuorbMaster &master, std::uint8_t domain) {
    master.set_wifi_regulatory_domain(domain);
    return master.get_wifi_regulatory_domain() == domain;
}

} // namespace

WifiSettings read_wifi_settings(const QuorbMaster &master, const Version &firmware) {
    WifiSettings settings{};
    settings.configuration = master.get_wifi_configuration();
    settings.username = read_text(master, USERNAME_SLOT);
    settings.password = read_text(master, PASSWORD_SLOT);
    settings.power_mode = master.get_wifi_power_mode();
    settings.regulatory_domain = master.get_wifi_regulatory_domain();
    settings.encryption = master.get_wifi_encryption();
    if (firmware >= HOSTNAME_FIRMWARE)
        settings.hostname = master.get_wifi_hostname();
    if (firmware >= SECRET_FIRMWARE)
        settings.secret = master.get_wifi_authentication_secret();
    return settings;
}

SaveResult save_wifi_settings(const QuorbMaster &master, const Version &firmware, const WifiSettings &settings,
                              const WifiSecrets &secrets, const UploadProgress &progress) {
    const std::uint8_t old_power_mode = master.get_wifi_power_mode();
    write(master, firmware, settings, secrets.key);
    const bool saved = is_stored(master, firmware, settings) && save_credentials(master, settings) &&
                       save_domain(master, settings.regulatory_domain) &&
                       save_certificates(master, secrets.certificates, progress);
    if (saved && settings.power_mode != old_power_mode && settings.power_mode == QuorbMaster::WIFI_POWER_MODE_LOW_POWER)
        return {true, "Successfully saved configuration.\nPower Mode is not changed permanently, it will automatically "
                      "switch back to Full Speed on reset."};
    return saved;
}

} // namespace master
