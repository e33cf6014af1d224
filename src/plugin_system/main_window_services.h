#pragma once

#include <memory>

#include <QString>

class PluginBase;
class QWidget;

// All that device tabs know of the main window. Belongs to the GUI thread.
class MainWindowServices {
public:
    virtual ~MainWindowServices() = default;

    virtual QWidget *widget() = 0; // parent of message boxes and dialogs

    // The message is rich text: escape what comes from devices, hosts and files. A later hide_status with the same id
    // takes it away again, unless another message has replaced it.
    virtual void show_status(const QString &message, const QString &icon = "warning",
                             const QString &message_id = {}) = 0;
    virtual void hide_status(const QString &message_id) = 0;

    // Brings the device's tab to the front and returns it; nothing for an unknown UID.
    virtual PluginBase *show_plugin(const QString &uid) = 0;

    // These open the updates window at one device.
    virtual void show_quorb_update(const QString &url_part) = 0;
    virtual void show_quorblet_update(const QString &parent_uid, const QString &port) = 0;
    virtual void show_extension_update(const QString &master_uid) = 0;
    virtual void show_oxa_quorb_update() = 0;

    virtual void remove_device_tab(const QString &uid) = 0;
    // When the session with a Linux board is lost: its tab goes, and the next enumeration brings a new one.
    virtual void hack_to_remove_oxa_quorb_tab(const QString &uid) = 0;
    virtual void update_tree_view() = 0;
};

// Nothing before the main window is there and after it is gone.
MainWindowServices *get_main_window();

// The main window calls this when it is built and with nothing when it ends; tests pass a stand-in.
void set_main_window(MainWindowServices *services);
