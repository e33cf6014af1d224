#pragma once

#include <memory>

#include <QString>

class PluginBase;
class QWidget;

// The interface of the main window for device tabs. GUI thread only.
class MainWindowServices {
public:
    virtual ~MainWindowServices() = default;

    virtual QWidget *widget() = 0; // parent of message boxes and dialogs

    // message is rich text: escape texts from devices, hosts and files. hide_status() with the same ID removes it,
    // unless another message has replaced it.
    virtual void show_status(const QString &message, const QString &icon = "warning",
                             const QString &message_id = {}) = 0;
    virtual void hide_status(const QString &message_id) = 0;

    // Brings the device's tab to the front and returns it. Returns null for an unknown UID.
    virtual PluginBase *show_plugin(const QString &uid) = 0;

    // These open the updates window at the given device. For the OXA, a message links to the instructions.
    virtual void show_quorb_update(const QString &url_part) = 0;
    virtual void show_quorblet_update(const QString &parent_uid, const QString &port) = 0;
    virtual void show_extension_update(const QString &master_uid) = 0;
    virtual void show_oxa_quorb_update() = 0;

    virtual void remove_device_tab(const QString &uid) = 0;
    // Called when the session with a Linux board is lost. Removes its tab; the next enumeration creates a new one.
    virtual void hack_to_remove_oxa_quorb_tab(const QString &uid) = 0;
    virtual void update_tree_view() = 0;
};

// Returns null before the main window is created and after it is destroyed.
MainWindowServices *get_main_window();

// Called by the main window when it is created, and with null when it is destroyed. Tests pass a stand-in.
void set_main_window(MainWindowServices *services);
