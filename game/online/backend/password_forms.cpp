#include "game/online/backend/password_forms.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <ranges>
#include <set>

#include "engine/net/parse/command.h"
#include "game/framework/diagnostics/exceptions.h"
#include "game/framework/localization/language.h"
#include "game/online/backend/home_server.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game {

static constexpr int kMostNamed = 3;  // more would cover the form

std::string WhoReadsPasswords() {
    const std::string here = HomeServer::AddressOf(Ownership::ServerHere());
    if (here.empty()) return "";
    const std::string reader = Language::GetTranslation(
        LanguageKey("password_here", "Whoever runs the server at <color=#FFC53D>{0}</color> can read the password you type.")
            .With(here));
    std::set<std::string> others;
    for (const std::string& server : Ownership::ServersElsewhere()) others.insert(HomeServer::AddressOf(server));
    if (others.empty()) return reader;
    // Nothing tells whether another key at this address is that of a server in another house, or this one's former key.
    const LanguageKey rule =
        others.contains(here)
            ? LanguageKey("password_same_address",
                          "Another house may have a server at this address, too. Type only your password for the server "
                          "in this house.")
            : LanguageKey("password_elsewhere", "Type only your password for this server, not the one for {0}.")
                  .With(fmt::to_string(fmt::join(others | std::views::take(kMostNamed), ", ")));
    return Language::Joined({reader, "\n", Language::GetTranslation(rule)});
}

LanguageKey WhyRefused(const std::exception_ptr& failure) {
    const std::string why = MessageOf(failure);
    if (!ExceptionAs<Parse::Refusal>(failure)) return LanguageKey::FromData(why);
    return LanguageKey("server_says", "The server says: \"{0}\"").With(OnOneLine(why, 200));
}

std::string OnOneLine(std::string_view ofServer, std::size_t most) {
    std::string line(ofServer);
    std::ranges::replace_if(line, [](char c) { return uint8_t(c) < ' '; }, ' ');
    if (line.size() <= most) return line;
    while (most > 0 && (line[most] & 0xC0) == 0x80) most--;  // letters of other languages have several bytes
    return line.substr(0, most) + "…";
}

}  // namespace game
