#pragma once

#include <optional>
#include <string>

#include "engine/core/colour.h"
#include "engine/core/object.h"

namespace game {

class AITyreData;
class Reward_Tyres;

// The tyres that a player tries on in the designer. The truck's own tyres come back, with their tint, unless the player accepts
// the new ones.
class TyreTrial {
public:
    void Begin(AITyreData&, Reward_Tyres*);  // from now on, the truck's own tyres are those that it wears now
    void End();                              // puts the truck's own tyres back on

    AITyreData* Tyres() const;  // nullptr: there is no trial, or its truck is gone
    bool HavePicture() const;   // false: the tyres are plain

    void ShowPlainTread();  // shows the plain tread, for a picture that is designed from nothing
    void Accept();          // makes the tyres that the truck wears now its own
    void PutOwnBack();

    // Tyres that weren't accepted yet must not be saved. Call this before the truck is saved, and again after it.
    void SwapWithOwn();

    // The event of the picture that the next change starts from; empty: it starts from the plain tread
    std::string sourceEventId;

private:
    engine::Ref<AITyreData> tyres_;
    engine::Ref<Reward_Tyres> part_;  // the part that stores the tint of the tyres
    std::string ownEventId_, ownResultUrl_;
    // The truck's own tint; only set while the plain tread, or a picture on it, is shown untinted
    std::optional<engine::Colour> ownTint_;
};

}  // namespace game
