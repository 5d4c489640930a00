#pragma once

#include <optional>

#include "game/multiplayer/entities/network_entity.h"

namespace game {

// A human player. Their own game fills this in, so a changed game can write anything here, also into username and isAdmin.
// Ask KnownName, Account and IsAdministrator instead.
class NetworkPlayer final : public NetworkEntity {
public:
    static inline engine::Ref<NetworkPlayer> local;
    static inline constinit engine::Event<> onStateAuthorityChanged;

    static NetworkPlayer* GetPlayer(NetworkId);  // nullptr: there is none
    static NetworkPlayer* GetPlayer(engine::PlayerRef);
    // The other players who are here now. Players() also contains those who have left, since a match keeps their objects.
    static engine::List<engine::PlayerRef> Others();
    static void ResetState();

    engine::Net<engine::PlayerRef> playerRef{this};
    engine::Net<bool> isAdmin{this}, isTrustedMember{this}, netWatchingAd{this};
    engine::Net<bool> isBuilding{this};  // the player has the editor open, and doesn't want to take part in events

    bool IsOwnedByPlayer() const { return Network() && StateAuth() == InputAuth(); }
    engine::NetText<32> KnownName() const override;
    std::string Account() const;   // confirmed by the relay if it asks for tickets; otherwise as the player's game says
    bool IsAdministrator() const;  // confirmed in the same way
    bool IsSuperseded() const;     // the player has come back, and has another object now
    // Whether this player has taken over the number of another, who had this account and name. A number that becomes free
    // goes to the next player who comes.
    bool HasNumberOf(const engine::NetText<16>& account, const engine::NetText<32>& name) const;
    static engine::PlayerRef NobodyAt(int place) { return {1'000'000 + place}; }  // stands for a player who left that place
    // call it on the player's own peer after signing in or out, but not in a match, which knows players by name
    void TellAccount();

    void OnAuthorityChanged() override;

    static void Describe(engine::Type<NetworkPlayer>&);

private:
    void Initialize() override;
    void Deinitialize(bool stillConnected) override;
    void Introduce();
    void WarnOfTwin() const;
};

// A bot. It always belongs to the host, who drives its truck, by NetworkTruck::DriveAsBot. The truck goes when the bot does.
class NetworkBot final : public NetworkEntity {
public:
    void OnAuthorityChanged() override;

    static void Describe(engine::Type<NetworkBot>&);

private:
    void Initialize() override;
    void Deinitialize(bool stillConnected) override;
};

}  // namespace game
