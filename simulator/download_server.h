#pragma once

#include "simulator/event_loop.h"

#include <map>
#include <set>
#include <vector>

// The maker's download server, over plain HTTP:
//
//     DownloadServer server;
//     server.put("/latest_versions.txt", "quorbs:master:2.4.11\n");
//     server.answer("/all_versions.txt", "HTTP/1.1 500 Broken\r\n\r\n");
//
// What it doesn't have, it answers with the status 404. Every function may be called from any thread.
class DownloadServer {
public:
    explicit DownloadServer(int port = 0); // 0 takes a free one
    ~DownloadServer();

    std::string address() const; // "http://127.0.0.1:8080"

    void put(const std::string &path, const std::string &file) { answer(path, {found(file)}); }
    // Sends these bytes as they are and closes the connection. Without any it stays silent. The last of several answers
    // holds for all further requests.
    void answer(const std::string &path, const std::vector<std::string> &answers);

    static std::string found(const std::string &file); // the answer that holds this file

    std::vector<std::string> take_requests(); // the paths that were asked for since the last time

private:
    struct Acceptor;
    struct Connection;

    void accept();
    void receive(const std::shared_ptr<Connection> &connection);

    EventLoop loop_;
    std::unique_ptr<Acceptor> acceptor_;
    std::map<std::string, std::vector<std::string>> answers_;
    std::vector<std::string> requests_;
    std::set<std::shared_ptr<Connection>> silent_; // which wait for nothing
};
