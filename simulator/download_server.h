#pragma once

#include "simulator/event_loop.h"

#include <map>
#include <set>
#include <vector>

// Stand-in for the manufacturer's download server, over plain HTTP:
//
//     DownloadServer server;
//     server.put("/latest_versions.txt", "quorbs:master:2.4.11\n");
//     server.answer("/all_versions.txt", {"HTTP/1.1 500 Broken\r\n\r\n"});
//
// Requests for other paths get the status 404. All functions may be called from any thread.
class DownloadServer {
public:
    explicit DownloadServer(int port = 0); // 0 picks a free one
    ~DownloadServer();

    std::string address() const; // "http://127.0.0.1:8080"

    void put(const std::string &path, const std::string &file) { answer(path, {found(file)}); }
    // Sets the raw responses to successive requests for path; the last one is repeated. Closes the connection after
    // each response. An empty one sends nothing and keeps the connection open.
    void answer(const std::string &path, const std::vector<std::string> &answers);

    static std::string found(const std::string &file); // a response that contains file

    std::vector<std::string> take_requests(); // the paths requested since the last call

private:
    struct Acceptor;
    struct Connection;

    void accept();
    void receive(const std::shared_ptr<Connection> &connection);

    EventLoop loop_;
    std::unique_ptr<Acceptor> acceptor_;
    std::map<std::string, std::vector<std::string>> answers_;
    std::vector<std::string> requests_;
    std::set<std::shared_ptr<Connection>> silent_; // connections left open without a response
};
