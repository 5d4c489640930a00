#include "game/online/backend/password_forms.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <set>

#include "engine/net/parse/command.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/language.h"
#include "game/online/backend/home_server.h"
#include "game/online/backend/known_servers.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game {

static constexpr std::size_t kMostNamed = 3;  // more would cover the form

// `others`: all addresses of the other servers where somebody on this machine has an account
static LanguageKey WhichPassword(const std::string& here, const std::set<std::string>& others, bool isPerhapsHere) {
    // It can't be told from the other one by its address, and may even be the same one without its former key.
    if (others.contains(here))
        return {"password_same_address",
                "Another house may have a server at this address, too. Type only the password that you use in this one."};
    if (others.size() > kMostNamed)
        return {"password_elsewhere_many", "Type only your password for this server, and none for another one."};
    const LanguageKey rule =
        isPerhapsHere ? LanguageKey("password_moved",
                                    "Type only your password for this server. The one for {0} belongs here only if that "
                                    "server has moved here.")
                      : LanguageKey("password_elsewhere", "Type only your password for this server, not the one for {0}.");
    return rule.With(fmt::to_string(fmt::join(others, ", ")));
}

std::string WhoReadsPasswords() {
    const std::string here = HomeServer::AddressOf(Ownership::ServerHere());
    if (here.empty()) return "";
    const std::string reader = Language::GetTranslation(
        LanguageKey("password_here", "Whoever runs the server at <color=#FFC53D>{0}</color> can read the password you type.")
            .With(here));
    std::set<std::string> others;
    bool isPerhapsHere = false;  // from a version of the game that knew only addresses
    for (const std::string& server : Ownership::ServersElsewhere()) {
        isPerhapsHere |= !KnownServers::Named(server);
        others.merge(KnownServers::AddressesOf(server));
    }
    if (others.empty()) return reader;
    return Language::Joined({reader, "\n", Language::GetTranslation(WhichPassword(here, others, isPerhapsHere))});
}

LanguageKey WhyRefused(const std::exception_ptr& failure) {
    const std::string why = MessageOf(failure);
    if (!ExceptionAs<Parse::Refusal>(failure)) return LanguageKey::FromData(why);
    return LanguageKey("server_says", "The server says: \"{0}\"").With(OnOneLine(why, 200));
}

std::string OnOneLine(std::string_view ofServer, std::size_t most) {
    std::string line(ofServer);
    std::ranges::replace_if(line, [](char c) { return uint8_t(c) < ' '; }, ' ');
    for (const std::string_view quote : {"\"", "«", "»"})  // its words stay between those of the game
        for (std::size_t at = 0; (at = line.find(quote, at)) != line.npos;) line.replace(at, quote.size(), "'");
    if (line.size() <= most) return line;
    while (most > 0 && (line[most] & 0xC0) == 0x80) most--;  // letters of other languages have several bytes
    return line.substr(0, most) + "…";
}

}  // namespace game
