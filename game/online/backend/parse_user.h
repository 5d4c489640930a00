#pragma once

#include "engine/net/parse/user.h"
#include "engine/types/record.h"

namespace game {

// An account, with what the game keeps in it. Only functions of the backend change these fields there: the setters let the
// copy on this machine follow, and nothing of it is ever sent.
class ParseUser final : public engine::Parse::User {
public:
    bool isAdmin() const { return (*this)["isAdmin"].Bool(); }
    bool isAlpha() const { return (*this)["isAlpha"].Bool(); }  // may use what is still being tested

    int unclaimedSocialPoints() const { return (*this)["unclaimedSocialPoints"].Int(); }
    int claimedSocialPoints() const { return (*this)["claimedSocialPoints"].Int(); }
    bool hasClaimedJoinGroupReward() const { return (*this)["hasClaimedJoinGroupReward"].Bool(); }
    bool hasClaimedRateAppReward() const { return (*this)["hasClaimedRateAppReward"].Bool(); }

    void SetUnclaimedSocialPoints(int points) { SetAsServer("unclaimedSocialPoints", points); }
    void SetClaimedSocialPoints(int points) { SetAsServer("claimedSocialPoints", points); }

    static void Describe(engine::Type<ParseUser>&);
};

}  // namespace game
