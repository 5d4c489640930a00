#include "game/online/community/views/like_button.h"

#include "game/online/community/likes.h"

using namespace engine;

namespace VYRGames::CommunityContent {

constexpr double kPatience = 30;  // seconds

void LikeableContentHelper::OnStart() {
    if (m_contentID.empty()) TurnOn(m_invalidContentState);
}

void LikeableContentHelper::SetContentID(std::string objectId) {
    if (std::exchange(m_contentID, objectId) == objectId) return;
    m_fetchToken++;
    if (objectId.empty()) return TurnOn(m_invalidContentState);
    TurnOn(m_fetchingState);
    const Response<bool> liked = ContentLikesUtil::GetLiked(m_columnID, objectId);
    m_liked = liked.Value();
    ShowLiked();
    OnFetchCompleted.Raise(liked.Success());
}

void LikeableContentHelper::ToggleLiked() {
    if (!m_contentID.empty()) Send(!m_liked).Forget();
}

Task<> LikeableContentHelper::Send(bool liked) {
    TurnOn(m_fetchingState);
    const uint16_t request = ++m_fetchToken;
    const CancelSource limited({Life()}, kPatience);
    const Response<> answer =
        co_await ContentLikesUtil::SetLiked(m_columnID, m_contentID, liked, m_displayErrorToUser, limited.Token());
    if (IsDestroyed() || request != m_fetchToken) co_return;
    if (answer.Success()) m_liked = liked;
    ShowLiked();
}

void LikeableContentHelper::Describe(Type<LikeableContentHelper>& t) {
    t.Name("VYRGames.CommunityContent.LikeableContentHelper").Base<Behaviour>();
    t.Field("m_columnID", &LikeableContentHelper::m_columnID);
    t.Field("m_displayErrorToUser", &LikeableContentHelper::m_displayErrorToUser);
    t.Field("OnFetchCompleted", &LikeableContentHelper::OnFetchCompleted);
    t.Field("m_invalidContentState", &LikeableContentHelper::m_invalidContentState);
    t.Field("m_fetchingState", &LikeableContentHelper::m_fetchingState);
    t.Field("m_unlikedState", &LikeableContentHelper::m_unlikedState);
    t.Field("m_likedState", &LikeableContentHelper::m_likedState);
    t.Method("SetContentID", &LikeableContentHelper::SetContentID);
    t.Method("ToggleLiked", &LikeableContentHelper::ToggleLiked);
}

}  // namespace VYRGames::CommunityContent
