#include "game/online/backend/server_proof.h"

#include <algorithm>

#include "engine/assets/hash.h"
#include "engine/net/parse/command.h"
#include "engine/net/parse/json.h"

using namespace engine;
using game::SessionsElsewhere::Session;

namespace game::ServerProof {
namespace {

constexpr int kTries = 3;
constexpr double kPatience = 6, kPause = 1;  // seconds
constexpr int64_t kLargest = 1000;           // bytes

bool IsFrom(const Session& session, const KnownServer& server) { return session.server.ends_with(" " + server.id); }

// See server/backend/cloud/key_proof.js.
Task<bool> IsProved(KnownServer server, Session session) {
    WebRequest question{.url = server.url + "/functions/ProveKey",
                        .method = "POST",
                        .headers = {{"X-Parse-Application-Id", server.id},
                                    {"X-Parse-Windows-Key", server.key},
                                    {"Content-Type", "application/json"}},
                        .limit = kPatience,
                        .largest = kLargest,
                        .key = server.own};
    Parse::WriteJson(question.body, Parse::Map{{"player", session.player}, {"session", Sha256(AsBytes(session.token))}});
    for (int tries = 0; tries < kTries; tries++) {
        const WebReply reply = co_await Web::Send(question);
        if (reply.end == WebEnd::Ok) co_return AsText(reply.body).contains(Sha256With(session.token, server.own));
        co_await RealSeconds(kPause);  // it may be starting, or have too much to do
    }
    co_return false;
}

}  // namespace

Task<std::vector<Session>> SessionsAt(KnownServer server) {
    std::vector<Session> proved;
    if (server.own.empty()) co_return proved;
    for (const Session& session : SessionsElsewhere::All()) {
        const bool isKnown = session.server.starts_with(server.own + " ");
        if (!isKnown && IsFrom(session, server) && co_await IsProved(server, session)) proved.push_back(session);
    }
    co_return proved;
}

bool HasSessionOf(const KnownServer& server) {
    return std::ranges::any_of(SessionsElsewhere::All(), [&](const Session& session) { return IsFrom(session, server); });
}

}  // namespace game::ServerProof
