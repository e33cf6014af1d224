#include "simulator/oxa/computer.h"

#include "simulator/oxa/extensions.h"
#include "simulator/simulator.h"

#include <QDirIterator>

namespace simulated_oxa {

namespace {

constexpr size_t STRING_CHUNK_SIZE = 63;

} // namespace

Computer::Computer(SimulatedDevice &device, Simulator &simulator)
    : device(device),
      simulator(simulator),
      files(device, objects),
      processes(device, objects, files, [this] { look_for_orders(); }),
      programs(device, objects, files, processes),
      functions(device, simulator, objects) {
    fill_folder();
    answer_sessions();
    answer_strings();
    answer_lists();
    files.answer(functions);
    processes.answer(functions);
    programs.answer(functions);
    programs.load();
    programs.set_last_run("doorbell", QuorbOXA::PROCESS_STATE_KILLED, QuorbOXA::PROCESS_SIGNAL_KILL);
    programs.set_last_run("greenhouse", QuorbOXA::PROCESS_STATE_EXITED, 0);
}

void Computer::fill_folder() {
    const QString packed = ":/oxa/contents";
    for (QDirIterator entry(packed, QDir::Files, QDirIterator::Subdirectories); entry.hasNext();) {
        QFile file(entry.next());
        file.open(QFile::ReadOnly);
        const QByteArray content = file.readAll();
        const std::string path = entry.filePath().mid(packed.size()).toStdString();
        const uint32_t user = path.starts_with("/home/qn") ? 1000 : 0;
        files.put(path, content.toStdString(), content.startsWith("#!") ? 0755 : 0644, user, user);
    }
    for (const char *directory :
         {"/usr/local/bin", "/usr/local/scripts", "/var/lib/boot-jobs", "/root", "/var/log", "/run", "/dev", "/proc",
          "/etc/bash_completion.d", "/etc/default", "/etc/sysctl.d", "/etc/systemd/system",
          "/usr/local/nagios/etc/objects", "/etc/openhab2/items", "/etc/openhab2/sitemaps", "/etc/openhab2/rules",
          "/etc/openhab2/persistence", "/etc/openhab2/scripts", "/etc/openhab2/transform"})
        fs::create_directories(files.find(directory));
    for (const char *directory : {"bin", "sbin", "lib", "lib64"})
        fs::create_symlink(fs::path("usr") / directory, files.root() / directory);

    fs::create_symlink("/usr/share/zoneinfo/Europe/Berlin", files.root() / "etc/localtime");

    for (const std::string name : {"bin/gcc", "bin/g++", "bin/fpc", "bin/fpcmake", "bin/lazbuild", "bin/java",
                                   "bin/mono", "bin/octave", "bin/php", "bin/ruby", "local/bin/node"})
        fs::copy_file(files.find("/usr/local/interpreter"), files.root() / "usr" / name);
    for (const std::string language :
         {"c", "csharp", "delphi", "java", "javascript", "matlab", "perl", "php", "python", "ruby", "shell", "vbnet"})
        files.put("/usr/quenlo/bindings/" + language + "/changelog.txt", "2016-05-09: 2.1.9 (4f2a7c1)\n", 0644);
}

void Computer::keep_session(int session, uint32_t lifetime) {
    device.after("session " + std::to_string(session), std::chrono::seconds(lifetime),
                 [this, session] { objects.close_session(session); });
}

void Computer::expire_session(int session) {
    objects.close_session(session);
    device.cancel("session " + std::to_string(session));
}

void Computer::answer_sessions() {
    functions.on("create_session", [this](const json &a) -> Values {
        const int session = objects.open_session();
        keep_session(session, a["lifetime"]);
        return {session};
    });
    functions.on("keep_session_alive", [this](const json &a) { keep_session(a["session_id"], a["lifetime"]); });
    for (const char *function : {"expire_session", "expire_session_unchecked"})
        functions.on(function, [this](const json &a) { expire_session(a["session_id"]); });
    for (const char *function : {"release_object", "release_object_unchecked"})
        functions.on(function, [this](const json &a) { objects.release(a["session_id"], a["object_id"]); });
}

void Computer::answer_strings() {
    auto string = [this](const json &a) { return objects.find<String>(a["string_id"]); };
    functions.on("allocate_string", [this](const json &a) -> Values {
        auto made = objects.make<String>("", a["length_to_reserve"]);
        made->write(0, a["buffer"]);
        return {objects.hand_out(a["session_id"], made)};
    });
    functions.on("truncate_string", [this](const json &a) {
        std::string &content = objects.find_unlocked<String>(a["string_id"])->content;
        content.resize(std::min<size_t>(content.size(), a["length"]));
    });
    functions.on("get_string_length", [=](const json &a) -> Values { return {string(a)->content.size()}; });
    functions.on("set_string_chunk", [this](const json &a) {
        objects.find_unlocked<String>(a["string_id"])->write(a["offset"], a["buffer"]);
    });
    functions.on("get_string_chunk", [=](const json &a) -> Values {
        const std::string &content = string(a)->content;
        const size_t offset = a["offset"];
        if (offset > content.size())
            throw Failure{QuorbOXA::ERROR_CODE_OUT_OF_RANGE};
        return {content.substr(offset, STRING_CHUNK_SIZE)};
    });
}

void Computer::answer_lists() {
    auto check = [](const std::shared_ptr<List> &list, size_t index) {
        if (index >= list->items.size())
            throw Failure{QuorbOXA::ERROR_CODE_OUT_OF_RANGE};
    };
    functions.on("allocate_list",
                 [this](const json &a) -> Values { return {objects.hand_out(a["session_id"], objects.make<List>())}; });
    functions.on("get_list_length",
                 [this](const json &a) -> Values { return {objects.find<List>(a["list_id"])->items.size()}; });
    functions.on("get_list_item", [=, this](const json &a) -> Values {
        auto list = objects.find<List>(a["list_id"]);
        check(list, a["index"]);
        const AnyObject &item = list->items[a["index"]];
        return {objects.hand_out(a["session_id"], item), item->type()};
    });
    functions.on("append_to_list", [this](const json &a) {
        auto list = objects.find_unlocked<List>(a["list_id"]);
        auto item = objects.find<Object>(a["item_object_id"]);
        if (item == list)
            throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
        list->items.push_back(item);
    });
    functions.on("remove_from_list", [=, this](const json &a) {
        auto list = objects.find_unlocked<List>(a["list_id"]);
        check(list, a["index"]);
        list->items.erase(list->items.begin() + a["index"].get<int>());
    });
}

void Computer::look_for_orders() {
    // Shutting down takes a moment, so that the script that requested it can still report its result.
    constexpr auto GOING_DOWN = 1s;
    auto take = [this](const char *order) { return fs::remove(files.root() / "run" / order); };
    if (take("restart-daemon"))
        restart_daemon();
    if (take("reboot"))
        device.after("daemon", GOING_DOWN, [this] { reboot(); });
    if (take("poweroff"))
        device.after("daemon", GOING_DOWN, [this] {
            stop_daemon();
            processes.kill_all();
        });
}

void Computer::stop_daemon() {
    simulator.refuse_connections(true);
    simulator.close_connections();
}

void Computer::start_daemon() {
    write_extensions(files);
    simulator.refuse_connections(false);
}

void Computer::restart_daemon() {
    stop_daemon();
    device.after("daemon", 1s, [this] { start_daemon(); });
}

void Computer::reboot() {
    stop_daemon();
    programs.forget();
    processes.kill_all();
    objects.close_all_sessions();
    // After a reboot, only the enabled units are running.
    std::error_code none;
    fs::remove_all(files.root() / "run", none);
    fs::create_directories(files.root() / "run/units", none);
    fs::copy(files.root() / "var/lib/units", files.root() / "run/units", none);
    device.after("daemon", 1s, [this] { run_boot_jobs(); });
}

void Computer::run_boot_jobs() {
    std::error_code none;
    const auto first = fs::directory_iterator(files.root() / "var/lib/boot-jobs", none);
    if (first == fs::directory_iterator()) {
        programs.load();
        return start_daemon();
    }
    const std::string name = first->path().filename();
    fs::remove(first->path());
    auto null = files.open(objects.make<String>("/dev/null"), QuorbOXA::FILE_FLAG_READ_WRITE, 0, 0, 0);
    auto job =
        processes.spawn({objects.make<String>("/etc/init.d/" + name), objects.make_list({"start"}),
                         objects.make_list({"PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin"}),
                         objects.make<String>("/")},
                        0, 0, null, null, null);
    if (job->has_ended())
        return run_boot_jobs();
    job->on_end = [this] { run_boot_jobs(); };
}

} // namespace simulated_oxa
