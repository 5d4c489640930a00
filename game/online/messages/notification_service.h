#pragma once

#include <set>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/online/messages/message_client.h"

namespace game {

// Asks each minute what is new in the inbox, for as long as somebody is signed in. Made when it is first wanted.
class NotificationService final : public engine::Behaviour {
public:
    static constexpr float kPollIntervalSeconds = 60;

    static NotificationService& Instance();

    engine::Event<MessageCounts> OnCountsChanged;
    engine::Event<std::vector<MessageData>> OnNewMessages;  // contains each message only once

    const MessageCounts& Counts() const { return counts_; }
    bool IsGlobalUnread(const std::string& id) const { return unreadGlobalIds_.contains(id); }
    void Refresh();  // asks the server now

    void OnUpdate() override;
    static void Describe(engine::Type<NotificationService>&);

private:
    engine::Task<> Poll();
    void Take(const CheckMessagesResult&);

    MessageCounts counts_;
    std::set<std::string> seenIds_, unreadGlobalIds_;
    std::string user_;  // the player whom the notifications are for
    double nextPollTime_ = 0;
    engine::Task<> polling_;
};

}  // namespace game
