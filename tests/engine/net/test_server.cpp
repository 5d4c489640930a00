#include "tests/engine/net/test_server.h"

#include <arpa/inet.h>
#include <openssl/pem.h>
#include <openssl/x509.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <utility>

namespace engine {
namespace {

sockaddr_in Loopback(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

SSL_CTX* WithOwnCertificate() {
    EVP_PKEY* const key = EVP_EC_gen("P-256");
    X509* const certificate = X509_new();
    X509_gmtime_adj(X509_getm_notBefore(certificate), -60);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_NAME* const name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("localhost"), -1, -1, 0);
    X509_set_issuer_name(certificate, name);
    X509_sign(certificate, key, EVP_sha256());

    SSL_CTX* const context = SSL_CTX_new(TLS_server_method());
    SSL_CTX_use_certificate(context, certificate);
    SSL_CTX_use_PrivateKey(context, key);
    X509_free(certificate);
    EVP_PKEY_free(key);
    return context;
}

}  // namespace

TestLine::TestLine(int socket, SSL_CTX* secure) : socket_(socket) {
    if (!secure) return;
    ssl_ = SSL_new(secure);
    SSL_set_fd(ssl_, socket_);
    SSL_accept(ssl_);
}
TestLine TestLine::To(int port) {
    const int made = socket(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in address = Loopback(port);
    if (connect(made, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return TestLine(made);
    close(made);
    return TestLine(-1);
}
TestLine::TestLine(TestLine&& other) noexcept
    : socket_(std::exchange(other.socket_, -1)), ssl_(std::exchange(other.ssl_, nullptr)) {}
TestLine::~TestLine() {
    SSL_free(ssl_);
    if (socket_ >= 0) close(socket_);
}

void TestLine::Send(std::string_view text) {
    while (!text.empty()) {
        const ssize_t sent =
            ssl_ ? SSL_write(ssl_, text.data(), int(text.size())) : send(socket_, text.data(), text.size(), MSG_NOSIGNAL);
        if (sent <= 0) return;
        text.remove_prefix(std::size_t(sent));
    }
}
std::string TestLine::Read() {
    char bytes[65536];
    const ssize_t came = ssl_ ? SSL_read(ssl_, bytes, sizeof bytes) : recv(socket_, bytes, sizeof bytes, 0);
    return came > 0 ? std::string(bytes, std::size_t(came)) : "";
}
std::string TestLine::ReadRequest() {
    std::string text;
    for (;;) {
        const std::size_t end = text.find("\r\n\r\n"), length = text.find("Content-Length: ");
        if (end != text.npos && text.size() >= end + 4 + (length < end ? std::strtoul(&text[length + 16], nullptr, 10) : 0))
            return text;
        const std::string more = Read();
        if (more.empty()) return text;
        text += more;
    }
}
std::string TestLine::ReadAll() {
    std::string text;
    for (std::string more = Read(); !more.empty(); more = Read()) text += more;
    return text;
}
void TestLine::HangUp() { shutdown(socket_, SHUT_WR); }

TestServer::TestServer(std::function<void(TestLine&)> serve, bool secure) : serve_(std::move(serve)) {
    signal(SIGPIPE, SIG_IGN);  // OpenSSL doesn't suppress this signal itself
    if (secure) secure_ = WithOwnCertificate();
    socket_ = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = Loopback(0);
    socklen_t size = sizeof address;
    if (bind(socket_, reinterpret_cast<sockaddr*>(&address), size) || listen(socket_, 128) ||
        getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size))
        throw std::runtime_error("No port for the test's server");
    port_ = ntohs(address.sin_port);
    accepting_ = std::thread([this] { Accept(); });
}
TestServer::~TestServer() {
    ending_ = true;
    shutdown(socket_, SHUT_RDWR);
    accepting_.join();
    close(socket_);
    {
        const std::lock_guard lock(mutex_);
        for (const int line : lines_) shutdown(line, SHUT_RDWR);
    }
    for (std::thread& thread : threads_) thread.join();
    SSL_CTX_free(secure_);
}

std::string TestServer::Url(std::string_view path) const {
    return (secure_ ? "https://localhost:" : "http://localhost:") + std::to_string(port_) + std::string(path);
}

void TestServer::SaveCertificate(const std::string& path) const {
    FILE* const file = std::fopen(path.c_str(), "w");
    PEM_write_X509(file, SSL_CTX_get0_certificate(secure_));
    std::fclose(file);
}

void TestServer::Accept() {
    while (!ending_) {
        const int line = accept(socket_, nullptr, nullptr);
        if (line < 0) continue;
        const std::lock_guard lock(mutex_);
        lines_.push_back(line);
        threads_.emplace_back([this, line] {
            TestLine connection(line, secure_);
            serve_(connection);
            const std::lock_guard lock(mutex_);
            std::erase(lines_, line);
        });
    }
}

std::string Reply(int status, std::string_view body, std::string_view headers) {
    return "HTTP/1.1 " + std::to_string(status) + " Text\r\nContent-Length: " + std::to_string(body.size()) +
           "\r\nConnection: close\r\n" + std::string(headers) + "\r\n" + std::string(body);
}

}  // namespace engine
