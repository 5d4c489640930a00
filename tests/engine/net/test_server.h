#pragma once

#include <gtest/gtest.h>
#include <openssl/ssl.h>

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "engine/net/web.h"

namespace engine {

class NetTest : public testing::Test {
protected:
    NetTest() { Web::Start(); }
    ~NetTest() override { Web::Stop(); }
};

// A single connection on which the test sends exact bytes, so that it can simulate errors of a server or a client.
class TestLine {
public:
    explicit TestLine(int socket, SSL_CTX* secure = nullptr);
    static TestLine To(int port);
    TestLine(TestLine&& other) noexcept;
    ~TestLine();

    bool Open() const { return socket_ >= 0; }
    void Send(std::string_view);
    std::string Read();         // the next bytes; "" when the other side has closed the connection
    std::string ReadRequest();  // the header and as much of the body as it announces
    std::string ReadAll();      // everything until the other side closes the connection
    void HangUp();              // closes the connection
    void WaitForEnd() { (void)ReadAll(); }

private:
    int socket_;
    SSL* ssl_ = nullptr;
};

// A server that runs the function for each connection, on a separate thread. It stops when it is destroyed.
class TestServer {
public:
    // Secure: uses a certificate that nobody trusts.
    explicit TestServer(std::function<void(TestLine&)> serve, bool secure = false);
    ~TestServer();

    int Port() const { return port_; }
    std::string Url(std::string_view path = "/") const;
    void SaveCertificate(const std::string& path) const;  // a certificate for "localhost", as PEM

private:
    void Accept();

    std::function<void(TestLine&)> serve_;
    SSL_CTX* secure_ = nullptr;
    int socket_ = -1, port_ = 0;
    std::atomic<bool> ending_ = false;
    std::mutex mutex_;
    std::vector<int> lines_;
    std::vector<std::thread> threads_;
    std::thread accepting_;
};

std::string Reply(int status, std::string_view body, std::string_view headers = {});  // an HTTP response as it is sent

}  // namespace engine
