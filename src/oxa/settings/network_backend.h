#pragma once

#include "oxa/board/config_text.h"
#include "oxa/oxa_tab.h"
#include "widgets/address_edit.h"

namespace oxa {

struct AddressSettings {
    bool is_static = false; // if false, the DHCP server assigns the addresses
    IpEdit::Address ip{}, mask{}, gateway{}, dns{};

    bool operator==(const AddressSettings &) const = default;
};

QString to_text(const IpEdit::Address &address);
IpEdit::Address to_address(const QString &text); // 0.0.0.0 if text isn't an address, e.g. "None"
QString cidr_to_netmask(int prefix);             // 24 gives "255.255.255.0"
int netmask_to_cidr(const QString &mask);        // number of ones, even if they aren't contiguous

enum class Encryption { open, wpa1, wpa2, unsupported };

struct WirelessNetwork {
    QString name, bssid; // the name is untrusted: strangers choose it
    Encryption encryption = Encryption::open;
    bool is_hidden = false;
};

// Entered by the user to connect to a network, and stored on the board.
struct WirelessSettings {
    QString key;
    AddressSettings address;
};

// Interface to the board's network manager, which depends on the image. Keeps the settings that were last read, and
// derives new ones from them. After a change, they have to be read again.
class NetworkBackend {
public:
    static std::unique_ptr<NetworkBackend> make(const BoardContext &board);
    virtual ~NetworkBackend() = default;

    // Configuration files of the manager itself, of wireless networks, and of wired ones.
    using Configs = std::array<ConfigText, 3>;
    enum { MANAGER, WIRELESS, WIRED };
    // Returns a function for a job, which reads the files. It throws if a required file can't be read. For an optional
    // one, it sets error and keeps the previous settings.
    std::function<Configs(QString &error)> reader() const;
    void set_configs(const std::optional<Configs> &configs); // nullopt if reading has failed

    virtual WirelessSettings wireless_settings(const WirelessNetwork &network) const = 0;
    virtual QString wired_interface() const = 0; // to which wired_settings() apply
    virtual AddressSettings wired_settings() const = 0;

    // Return functions for jobs. Throw if the board can't store the input, or if they need settings that weren't read.
    using Job = std::function<void()>;
    virtual Job connect_wireless(const QString &interface, const WirelessNetwork &network,
                                 const WirelessSettings &settings) const = 0;
    virtual Job connect_wired(const QString &interface, const AddressSettings &address) const = 0;
    virtual std::function<nlohmann::ordered_json()> scan(const QString &interface) const = 0; // for parse_networks()

    struct Traits {
        QString status_script;
        QString known_networks_script; // lists the networks known so far, which is quick
        std::array<QString, 3> paths;
        std::optional<ConfigText> (*parse)(const QString &text);
        bool needs_all_files;       // and rewrites them; if false, only the manager's is required
        bool tells_of_quick_scan;   // shows "Scanning..." during a refresh, too
        QString channel_title;      // title of the column with the channels
        bool is_silent_on_connects; // its status script doesn't tell when it is connecting
    };
    const Traits traits;

protected:
    NetworkBackend(const BoardContext &board, Traits traits) : traits(std::move(traits)), board_(board) {}
    const Configs &configs() const; // throws if they weren't read
    QString value(int config, const QString &section, const QString &key, const QString &fallback = {}) const;

    const BoardContext &board_;

private:
    std::optional<Configs> configs_;
};

} // namespace oxa
