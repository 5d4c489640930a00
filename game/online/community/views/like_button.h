#pragma once

#include "game/online/community/views/common.h"

namespace game {

// Stands behind a button that likes and unlikes.
class LikeableContentHelper final : public engine::Behaviour {
public:
    std::string columnID;  // see likes.h
    bool displayErrorToUser = false;
    engine::WiredEvent<bool> onFetchCompleted;  // false: nobody is signed in
    engine::Ref<Toggle> invalidContentState, fetchingState, unlikedState, likedState;

    void SetContentID(std::string objectId);
    void ToggleLiked();

    void OnStart() override;
    static void Describe(engine::Type<LikeableContentHelper>&);

private:
    engine::Task<> Send(bool liked);
    void ShowLiked() { TurnOn(liked_ ? likedState : unlikedState); }

    std::string contentID_;
    bool liked_ = false;
    uint16_t fetchToken_ = 0;  // only the newest request may change what is shown
};

}  // namespace game
