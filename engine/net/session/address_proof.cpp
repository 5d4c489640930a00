#include "engine/net/session/address_proof.h"

#include <arpa/inet.h>
#include <enet/enet.h>
#include <openssl/hmac.h>

#include <chrono>
#include <cstddef>
#include <cstring>
#include <random>
#include <string>

namespace engine::AddressProof {
namespace {

// The answer is followed by the proof, a number of four bytes, which makes it as long as the question.
constexpr std::string_view kQuestion = "May I come in?..", kAnswer = "With this no";
static_assert(kQuestion.size() == kAnswer.size() + sizeof(uint32_t));

int64_t Minute() {
    return std::chrono::duration_cast<std::chrono::minutes>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

uint32_t Number(std::string_view address, int64_t minute) {
    static const std::string secret = [] {
        std::random_device chance;
        std::string bytes;
        while (bytes.size() < 32) bytes += std::to_string(chance());
        return bytes;
    }();
    const std::string text = std::to_string(minute) + " " + std::string(address);
    unsigned char hash[EVP_MAX_MD_SIZE];
    HMAC(EVP_sha256(), secret.data(), int(secret.size()), reinterpret_cast<const unsigned char*>(text.data()), text.size(),
         hash, nullptr);
    uint32_t number;
    std::memcpy(&number, hash, sizeof number);
    return number;
}

}  // namespace

std::string_view Question() { return kQuestion; }

std::string TextOf(uint32_t ipv4, uint16_t port) { return std::to_string(ipv4) + ":" + std::to_string(port); }

std::vector<char> Answer(std::string_view address) {
    std::vector<char> packet(kAnswer.begin(), kAnswer.end());
    packet.resize(kQuestion.size());
    WriteNumber(packet.data() + kAnswer.size(), NumberFor(address));
    return packet;
}

std::optional<uint32_t> ReadAnswer(std::string_view packet) {
    if (packet.size() != kQuestion.size() || !packet.starts_with(kAnswer)) return {};
    return ReadNumber(packet.data() + kAnswer.size());
}

uint32_t NumberFor(std::string_view address) { return Number(address, Minute()); }

bool IsRight(uint32_t number, std::string_view address) {
    const int64_t now = Minute();
    return number == Number(address, now) || number == Number(address, now - 1);
}

char* NumberIn(char* packet, std::size_t size) {
    uint16_t head;
    if (size < sizeof head) return nullptr;
    std::memcpy(&head, packet, sizeof head);
    head = ntohs(head);
    const bool isFromStranger = (head & ENET_PROTOCOL_MAXIMUM_PEER_ID) == ENET_PROTOCOL_MAXIMUM_PEER_ID;
    const std::size_t start = head & ENET_PROTOCOL_HEADER_FLAG_SENT_TIME ? sizeof(ENetProtocolHeader) : sizeof head;
    if (!isFromStranger || size < start + sizeof(ENetProtocolConnect)) return nullptr;
    if ((packet[start] & ENET_PROTOCOL_COMMAND_MASK) != ENET_PROTOCOL_COMMAND_CONNECT) return nullptr;
    return packet + start + offsetof(ENetProtocolConnect, data);
}

uint32_t ReadNumber(const char* at) {
    uint32_t number;
    std::memcpy(&number, at, sizeof number);
    return ntohl(number);
}

void WriteNumber(char* at, uint32_t number) {
    number = htonl(number);
    std::memcpy(at, &number, sizeof number);
}

}  // namespace engine::AddressProof
