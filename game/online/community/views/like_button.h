#pragma once

#include "game/online/community/views/common.h"

namespace VYRGames::CommunityContent {

// Stands behind a button that likes and unlikes.
class LikeableContentHelper final : public engine::Behaviour {
public:
    std::string m_columnID;  // see likes.h
    bool m_displayErrorToUser = false;
    engine::WiredEvent<bool> OnFetchCompleted;  // false: nobody is signed in
    engine::Ref<Toggle> m_invalidContentState, m_fetchingState, m_unlikedState, m_likedState;

    void SetContentID(std::string objectId);
    void ToggleLiked();

    void OnStart() override;
    static void Describe(engine::Type<LikeableContentHelper>&);

private:
    engine::Task<> Send(bool liked);
    void ShowLiked() { TurnOn(m_liked ? m_likedState : m_unlikedState); }

    std::string m_contentID;
    bool m_liked = false;
    uint16_t m_fetchToken = 0;  // only the newest request may change what is shown
};

}  // namespace VYRGames::CommunityContent
