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

// One connection, byte by byte: tests say what a server or a client does wrong.
class TestLine {
public:
    explicit TestLine(int socket, SSL_CTX* secure = nullptr);
    static TestLine To(int port);
    TestLine(TestLine&& other) noexcept;
    ~TestLine();

    bool Open() const { return socket_ >= 0; }
    void Send(std::string_view);
    std::string Read();         // what comes next; "" when the other side has hung up
    std::string ReadRequest();  // head and declared body
    std::string ReadAll();      // until the other side hangs up
    void HangUp();              // so that the other side sees an end
    void WaitForEnd() { (void)ReadAll(); }

private:
    int socket_;
    SSL* ssl_ = nullptr;
};

// Runs the function for each connection, on a thread of its own. Ends with the test.
class TestServer {
public:
    explicit TestServer(std::function<void(TestLine&)> serve, bool secure = false);  // secure: a certificate nobody trusts
    ~TestServer();

    int Port() const { return port_; }
    std::string Url(std::string_view path = "/") const;
    void SaveCertificate(const std::string& path) const;  // made out to "localhost"; as PEM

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

std::string Reply(int status, std::string_view body, std::string_view headers = {});  // as it goes over the line

}  // namespace engine
