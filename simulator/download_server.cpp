#include "simulator/download_server.h"

#include <sstream>

#define ASIO_STANDALONE
#include <asio/io_context.hpp>
#include <asio/ip/tcp.hpp>
#include <asio/read_until.hpp>
#include <asio/write.hpp>

using asio::ip::tcp;

struct DownloadServer::Acceptor {
    tcp::acceptor acceptor;
};

struct DownloadServer::Connection {
    explicit Connection(tcp::socket socket) : socket(std::move(socket)) {}

    tcp::socket socket;
    std::string request, answer;
};

DownloadServer::DownloadServer(int port)
    : acceptor_(new Acceptor{{loop_.context(), {asio::ip::address_v4::loopback(), uint16_t(port)}}}) {
    loop_.run([this] { accept(); });
}

DownloadServer::~DownloadServer() {
    loop_.stop();
}

std::string DownloadServer::address() const {
    return "http://127.0.0.1:" + std::to_string(acceptor_->acceptor.local_endpoint().port());
}

std::string DownloadServer::found(const std::string &file) {
    return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(file.size()) + "\r\n\r\n" + file;
}

void DownloadServer::answer(const std::string &path, const std::vector<std::string> &answers) {
    loop_.run([&] { answers_[path] = answers; });
}

std::vector<std::string> DownloadServer::take_requests() {
    return loop_.run([&] { return std::exchange(requests_, {}); });
}

void DownloadServer::accept() {
    acceptor_->acceptor.async_accept([this](asio::error_code error, tcp::socket socket) {
        if (!error)
            receive(std::make_shared<Connection>(std::move(socket)));
        accept();
    });
}

void DownloadServer::receive(const std::shared_ptr<Connection> &connection) {
    const auto take_request = [this, connection](asio::error_code error, size_t) {
        if (error)
            return;
        std::string method, path;
        std::istringstream(connection->request) >> method >> path;
        requests_.push_back(path);
        connection->answer = "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n";
        if (const auto found = answers_.find(path); found != answers_.end()) {
            connection->answer = found->second.front();
            if (found->second.size() > 1)
                found->second.erase(found->second.begin());
        }
        if (connection->answer.empty())
            silent_.insert(connection);
        else
            asio::async_write(connection->socket, asio::buffer(connection->answer),
                              [connection](asio::error_code, size_t) {});
    };
    asio::async_read_until(connection->socket, asio::dynamic_buffer(connection->request), "\r\n\r\n", take_request);
}
