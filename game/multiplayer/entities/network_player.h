#pragma once

#include <optional>

#include "game/multiplayer/entities/network_entity.h"

namespace game {

// A human. Their own peer spawns it and fills it in, so to others all of it is hearsay, username and isAdmin too: ask
// KnownName, Account and IsAdministrator.
class NetworkPlayer final : public NetworkEntity {
public:
    static inline engine::Ref<NetworkPlayer> local;
    static inline constinit engine::Event<> onStateAuthorityChanged;

    static NetworkPlayer* GetPlayer(NetworkId);  // nullptr: there is none
    static NetworkPlayer* GetPlayer(engine::PlayerRef);
    static void ResetState();

    engine::Net<engine::PlayerRef> playerRef{this};
    engine::Net<bool> isAdmin{this}, isTrustedMember{this}, netWatchingAd{this};
    engine::Net<bool> isBuilding{this};  // the player has the editor open, and wants no event

    bool IsOwnedByPlayer() const { return Network() && StateAuth() == InputAuth(); }
    engine::NetText<32> KnownName() const override;
    std::string Account() const;   // by the relay's word if it asks for tickets, else by the player's own
    bool IsAdministrator() const;  // likewise
    bool IsSuperseded() const;     // its player has come back, with another object
    // Whether its number was this one's before: numbers of those who left go to whoever comes next.
    bool HasNumberOf(const engine::NetText<16>& account, const engine::NetText<32>& name) const;
    static engine::PlayerRef NobodyAt(int place) { return {1'000'000 + place}; }  // then, for the place that was left
    void TellAccount();  // the local one only: whoever is signed in by now. Not in a match, which knows them by name

    void OnAuthorityChanged() override;

    static void Describe(engine::Type<NetworkPlayer>&);

private:
    void Initialize() override;
    void Deinitialize(bool stillConnected) override;
    void Introduce();
    void WarnOfTwin() const;
};

// Driven by whoever has its authority, through NetworkTruck::DriveAsBot. Its truck goes with it.
class NetworkBot final : public NetworkEntity {
public:
    static void Describe(engine::Type<NetworkBot>&);

private:
    void Initialize() override;
    void Deinitialize(bool stillConnected) override;
};

}  // namespace game
