#include "engine/net/session/ticket.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/net/base64.h"
#include "engine/net/session/packet.h"
#include "engine/net/session/session_key.h"

namespace engine {
std::optional<Ticket> ReadTicket(std::string_view ticket, Span publicKey, double now) {
    const std::size_t dot = ticket.find('.');
    if (dot == std::string_view::npos) return {};
    const std::string_view payload = ticket.substr(0, dot);
    if (!IsSigned(AsBytes(payload), FromBase64Url(ticket.substr(dot + 1)), publicKey)) return {};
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
    const Bytes key = FromBase64(text("key")).value_or(Bytes());
    Ticket read{
        {text("id"), text("name"), text("role")}, text("session"), text("version"), text("owner"), players, leads, key};
    // A key that can't be read must not make a ticket that anybody may show
    if (read.identity.account.empty() || (json.contains("key") && !SessionKey::IsPublic(key))) return {};
    return read;
}

}  // namespace engine
