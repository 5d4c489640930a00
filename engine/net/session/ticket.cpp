#include "engine/net/session/ticket.h"

#include <openssl/evp.h>

#include <algorithm>
#include <memory>
#include <nlohmann/json.hpp>

#include "engine/net/base64.h"
#include "engine/net/session/packet.h"

namespace engine {
namespace {

template <auto kFree> struct Freer {
    void operator()(auto* held) const { kFree(held); }
};

bool IsSigned(std::string_view text, Span signature, Span publicKey) {
    const auto bytes = [](auto span) { return reinterpret_cast<const unsigned char*>(span.data()); };
    const std::unique_ptr<EVP_PKEY, Freer<EVP_PKEY_free>> key(
        EVP_PKEY_new_raw_public_key(EVP_PKEY_ED25519, nullptr, bytes(publicKey), publicKey.size()));
    const std::unique_ptr<EVP_MD_CTX, Freer<EVP_MD_CTX_free>> check(EVP_MD_CTX_new());
    return key && check && EVP_DigestVerifyInit(check.get(), nullptr, nullptr, nullptr, key.get()) == 1 &&
           EVP_DigestVerify(check.get(), bytes(signature), signature.size(), bytes(text), text.size()) == 1;
}

}  // namespace

std::optional<Ticket> ReadTicket(std::string_view ticket, Span publicKey, double now) {
    const std::size_t dot = ticket.find('.');
    if (dot == std::string_view::npos) return {};
    const std::string_view payload = ticket.substr(0, dot);
    if (!IsSigned(payload, FromBase64Url(ticket.substr(dot + 1)), publicKey)) return {};
    const Bytes plain = FromBase64Url(payload);
    const auto json = nlohmann::json::parse(AsText(plain), nullptr, false);
    if (!json.is_object() || !json.contains("until") || !json["until"].is_number() || json["until"].get<double>() < now)
        return {};
    const auto text = [&](const char* key) {
        const auto found = json.find(key);
        return found != json.end() && found->is_string() ? found->get<std::string>().substr(0, wire::kLongestName) : "";
    };
    const bool leads = json.contains("leads") && json["leads"] == true;
    const int players = json.contains("players") && json["players"].is_number()
                            ? int(std::clamp(json["players"].get<double>(), 0.0, double(wire::kMostPlayers)))
                            : 0;
    Ticket read{{text("id"), text("name"), text("role")}, text("session"), text("version"), text("owner"), players, leads};
    if (read.identity.account.empty()) return {};
    return read;
}

}  // namespace engine
