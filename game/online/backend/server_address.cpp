#include "game/online/backend/server_address.h"

#include <algorithm>

#include "engine/net/address.h"
#include "engine/net/base64.h"

using namespace engine;

namespace game {
namespace {

constexpr std::string_view kScheme = "https://", kPort = ":7461";  // the default port of server/start

// Without those that look like others. server/backend/own_key.js has the same
constexpr std::string_view kLetters = "0123456789abcdefghjkmnpqrstvwxyz";
constexpr int kBits = 5, kCount = 20;

char Read(char letter) {
    if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return letter == 'o' ? '0' : letter == 'i' || letter == 'l' ? '1' : letter == 'u' ? 'v' : letter;
}

// An IPv6 address in brackets, as it needs them before a port
std::string Bracketed(std::string_view host) {
    const bool isBare = std::ranges::count(host, ':') > 1 && !host.starts_with('[');
    return isBare ? "[" + std::string(host) + "]" : std::string(host);
}

}  // namespace

ServerAddress ServerAddress::Typed(std::string_view text) {
    const std::size_t mark = std::min(text.find('#'), text.size());
    ServerAddress address;
    std::ranges::transform(text.substr(std::min(mark + 1, text.size())), std::back_inserter(address.key), &Read);
    text = text.substr(0, mark);
    while (text.ends_with('/')) text.remove_suffix(1);
    address.isCertified = text.starts_with(kScheme);
    if (address.isCertified) {
        address.root = text;
        return address;
    }
    const std::string host = Bracketed(text);
    const std::size_t colon = host.rfind(':');
    const bool hasPort = colon != host.npos && host.find(']', colon) == host.npos;
    address.root = std::string(kScheme) + host + std::string(hasPort ? "" : kPort);
    return address;
}

std::string ServerAddress::Text() const {
    if (isCertified) return root;
    std::string text = root.substr(kScheme.size());
    if (text.ends_with(kPort)) text.resize(text.size() - kPort.size());
    if (text.starts_with('[') && text.ends_with(']')) text = text.substr(1, text.size() - 2);
    return key.empty() ? text : text + "#" + key;
}

std::string ServerAddress::Shown() const {
    constexpr std::size_t kMost = 60;
    constexpr std::string_view kUsual = ":443";  // the port of certified ones
    std::string origin = OriginOf(root);         // without a user's name: "192.168.0.12@example.org" leads to example.org
    if (origin.empty()) origin = root;
    if (isCertified && origin.ends_with(kUsual)) origin.resize(origin.size() - kUsual.size());
    const std::string text = ServerAddress{.root = origin, .isCertified = isCertified}.Text();
    // Whoever has a name can put anything before it: "192.168.0.12.example.org".
    return text.size() > kMost ? "…" + text.substr(text.size() - kMost) : text;
}

std::string KeyInLetters(std::string_view own) {
    const auto bytes = FromBase64(own.substr(std::min(own.find("//") + 2, own.size())));
    if (!bytes || bytes->size() * 8 < kBits * kCount) return "";
    std::string letters;
    for (int bit = 0; bit < kBits * kCount; bit += kBits) {
        const int pair = int((*bytes)[std::size_t(bit / 8)]) << 8 | int((*bytes)[std::size_t(bit / 8 + 1)]);
        letters += kLetters[std::size_t(pair >> (16 - kBits - bit % 8) & 31)];
    }
    return letters;
}

}  // namespace game
