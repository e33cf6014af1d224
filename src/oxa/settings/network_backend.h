#pragma once

#include "oxa/board/config_text.h"
#include "oxa/oxa_tab.h"
#include "widgets/address_edit.h"

namespace oxa {

struct AddressSettings {
    bool is_static = false; // else the network's DHCP server gives them
    IpEdit::Address ip{}, mask{}, gateway{}, dns{};

    bool operator==(const AddressSettings &) const = default;
};

QString to_text(const IpEdit::Address &address);
IpEdit::Address to_address(const QString &text); // 0.0.0.0 for any other text, such as "None"
QString cidr_to_netmask(int prefix);             // 24: "255.255.255.0"
int netmask_to_cidr(const QString &mask);        // counts the ones, wherever they stand

enum class Encryption { open, wpa1, wpa2, unsupported };

struct WirelessNetwork {
    QString name, bssid; // strangers choose the name
    Encryption encryption = Encryption::open;
    bool is_hidden = false;
};

// What the user gives to connect to a network, and the board remembers.
struct WirelessSettings {
    QString key;
    AddressSettings address;
};

// What manages the board's network depends on its image. This keeps the settings that were last read, and makes new
// ones of them; they are only known again once the board has told them.
class NetworkBackend {
public:
    static std::unique_ptr<NetworkBackend> make(const BoardContext &board);
    virtual ~NetworkBackend() = default;

    // Its files: the manager's own, those of wireless networks, and those of cables.
    using Configs = std::array<ConfigText, 3>;
    enum { MANAGER, WIRELESS, WIRED };
    // For a job. A connection's file that can't be read leaves its settings as they were, and error tells of it;
    // without the others it throws.
    std::function<Configs(QString &error)> reader() const;
    void set_configs(const std::optional<Configs> &configs); // nothing if that has failed

    virtual WirelessSettings wireless_settings(const WirelessNetwork &network) const = 0;
    virtual QString wired_interface() const = 0; // the one that the settings are for
    virtual AddressSettings wired_settings() const = 0;

    // These make jobs. They throw if the wish can't become a setting, or if they need settings that weren't read.
    using Job = std::function<void()>;
    virtual Job connect_wireless(const QString &interface, const WirelessNetwork &network,
                                 const WirelessSettings &settings) const = 0;
    virtual Job connect_wired(const QString &interface, const AddressSettings &address) const = 0;
    virtual std::function<nlohmann::ordered_json()>
    scan(const QString &interface) const = 0; // the scripts' record of networks

    struct Traits {
        QString status_script;
        QString known_networks_script; // lists what was found before, which is quick
        std::array<QString, 3> paths;
        std::optional<ConfigText> (*parse)(const QString &text);
        bool needs_all_files;       // and writes them anew; else the connections' may be missing
        bool tells_of_quick_scan;   // "Scanning...", also while the page is refreshed
        QString channel_title;      // of the column in which networks have their channels
        bool is_silent_on_connects; // its status doesn't tell that it connects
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
