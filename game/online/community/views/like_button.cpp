#include "game/online/community/views/like_button.h"

#include "game/online/community/likes.h"

using namespace engine;

namespace game {

constexpr double kPatience = 30;  // time limit of a request, in seconds

void LikeableContentHelper::OnStart() {
    if (contentID_.empty()) TurnOn(invalidContentState);
}

void LikeableContentHelper::SetContentID(std::string objectId) {
    if (std::exchange(contentID_, objectId) == objectId) return;
    fetchToken_++;
    if (objectId.empty()) return TurnOn(invalidContentState);
    TurnOn(fetchingState);
    const Response<bool> liked = ContentLikesUtil::GetLiked(columnID, objectId);
    liked_ = liked.Value();
    ShowLiked();
    onFetchCompleted.Raise(liked.Success());
}

void LikeableContentHelper::ToggleLiked() {
    if (!contentID_.empty()) Send(!liked_).Forget();
}

Task<> LikeableContentHelper::Send(bool liked) {
    TurnOn(fetchingState);
    const uint16_t request = ++fetchToken_;
    const CancelSource limited({Life()}, kPatience);
    const Response<> answer =
        co_await ContentLikesUtil::SetLiked(columnID, contentID_, liked, displayErrorToUser, limited.Token());
    if (IsDestroyed() || request != fetchToken_) co_return;
    if (answer.Success()) liked_ = liked;
    ShowLiked();
}

void LikeableContentHelper::Describe(Type<LikeableContentHelper>& t) {
    t.Name("VYRGames.CommunityContent.LikeableContentHelper").Base<Behaviour>();
    t.Field("m_columnID", &LikeableContentHelper::columnID);
    t.Field("m_displayErrorToUser", &LikeableContentHelper::displayErrorToUser);
    t.Field("OnFetchCompleted", &LikeableContentHelper::onFetchCompleted);
    t.Field("m_invalidContentState", &LikeableContentHelper::invalidContentState);
    t.Field("m_fetchingState", &LikeableContentHelper::fetchingState);
    t.Field("m_unlikedState", &LikeableContentHelper::unlikedState);
    t.Field("m_likedState", &LikeableContentHelper::likedState);
    t.Method("SetContentID", &LikeableContentHelper::SetContentID);
    t.Method("ToggleLiked", &LikeableContentHelper::ToggleLiked);
}

}  // namespace game
