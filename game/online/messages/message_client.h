#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "engine/net/parse/data.h"
#include "game/framework/core/response.h"

namespace game {

// A message in the player's inbox: to them alone, or to all ("global").
struct MessageData {
    std::string id, type, body, from;
    engine::Parse::Map data;   // "ctaLabel", "ctaUrl", "ctaAction": a button below it
    std::optional<bool> read;  // nothing: the backend did not say
    int64_t at = 0;            // seconds since 1970

    bool IsGlobal() const { return type == "global"; }
    engine::DateTime CreatedAt() const { return engine::DateTime::FromUnix(double(at)).Local(); }
};

struct MessageCounts {
    int global = 0, player = 0, system = 0;
    int Total() const { return global + player + system; }
    bool operator==(const MessageCounts&) const = default;
};

std::string UnreadText(const MessageCounts&);  // for a badge: "7", "99+"; empty: all is read

struct CheckMessagesResult {
    std::vector<MessageData> messages;  // only unread messages
    MessageCounts counts;
};

// The inbox on the backend, of whoever is signed in. Failures are logged, never shown.
namespace MessageClient {

engine::Task<Response<CheckMessagesResult>> CheckMessages();
engine::Task<Response<std::vector<MessageData>>> GetMessages(std::string type = {}, int limit = 50,
                                                             // Without a type, it returns personal messages
                                                             std::optional<int64_t> before = {});
engine::Task<Response<>> MarkRead(std::vector<std::string> ids,
                                  // The newest global message that counts as read
                                  std::optional<int64_t> globalBefore = {});

}  // namespace MessageClient
}  // namespace game
