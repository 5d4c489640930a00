#pragma once

#include <vector>

#include "engine/core/event.h"
#include "game/online/messages/message_client.h"
#include "game/screens/social/profile_menu.h"

namespace game {

// Messages to the player and to all, the newest first. What has been seen here counts as read.
class InboxTab final : public ProfileMenuTab {
public:
    void OnWired() override;
    void OnShown() override;
    static void Describe(engine::Type<InboxTab>&);

    // Raised when the player presses a message's button that leads somewhere in the game. The action is the name of one of
    // the main menu's buttons.
    static inline engine::Event<const std::string& /* action */, const MessageData&> OnCallToAction;

    static std::string RelativeTime(engine::DateTime created, engine::DateTime now);  // a text like "5m ago"

private:
    void UpdateBadge(const MessageCounts&) const;
    engine::Task<> Load();
    engine::Task<std::vector<MessageData>> FetchMerged();
    engine::Task<> MarkShownRead(std::vector<MessageData>);
    void BuildRows(const std::vector<MessageData>&);
    void BindCta(doc::Element& row, const MessageData&);

    engine::Task<> loading_;
    engine::Subscription countsChanged_;
};

}  // namespace game
