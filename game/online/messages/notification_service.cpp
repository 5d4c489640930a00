#include "game/online/messages/notification_service.h"

#include "engine/core/maths.h"
#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "game/online/backend/account.h"

using namespace engine;

namespace game {

NotificationService& NotificationService::Instance() {
    static Ref<NotificationService> service;
    if (service) return *service;
    SceneObject& object = SceneObject::Create("NotificationService");
    object.KeepAcrossLoads();
    service = &object.Add<NotificationService>();
    return *service;
}

void NotificationService::OnUpdate() {
    const auto user = ParseAccountAPI::User();
    const std::string id = user ? user->Id() : "";
    if (std::exchange(user_, id) != id) {  // another player: drops all that belonged to the last one
        polling_ = {};
        Take({});
        seenIds_.clear();
        nextPollTime_ = 0;
    }
    if (!user_.empty() && Time::Real() >= nextPollTime_) Refresh();
}

void NotificationService::Refresh() {
    if (polling_.Done() && !user_.empty()) polling_ = Poll();
}

Task<> NotificationService::Poll() {
    nextPollTime_ = kInfinity;
    const Response<CheckMessagesResult> result = co_await MessageClient::CheckMessages();
    nextPollTime_ = Time::Real() + kPollIntervalSeconds;
    if (result.Success()) Take(result.Value());
}

void NotificationService::Take(const CheckMessagesResult& result) {
    std::vector<MessageData> fresh;
    unreadGlobalIds_.clear();
    for (const MessageData& message : result.messages) {
        if (message.id.empty()) continue;
        if (message.IsGlobal()) unreadGlobalIds_.insert(message.id);
        if (seenIds_.insert(message.id).second) fresh.push_back(message);
    }
    if (std::exchange(counts_, result.counts) != counts_) OnCountsChanged.Raise(counts_);
    if (!fresh.empty()) OnNewMessages.Raise(fresh);
}

void NotificationService::Describe(Type<NotificationService>& t) { t.Name("NotificationService").Base<Behaviour>(); }

}  // namespace game
