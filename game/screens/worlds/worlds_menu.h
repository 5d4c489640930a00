#pragma once

#include "game/levels/files/roam_places.h"
#include "game/online/worlds/build_world_client.h"
#include "game/screens/levels/content_grid.h"
#include "game/screens/levels/store_dialog.h"

namespace game {

// The ways into free roam: a world of the list, one of one's own, or an arena, which needs no server.
class FreeroamWorldsMenu final : public StoreDialog {
public:
    static void Open();  // does nothing while free roam is locked
    static bool IsUnlocked();
    static void Enter(const BuildWorldInfo&);  // may first ask the player for an account, or for a password

    void OnUpdate() override;
    static void Describe(engine::Type<FreeroamWorldsMenu>&);

private:
    void Fill() override;

    void Choose(const Content&);
    void DriveInArena();
    engine::Task<> CreateFromLevel();
    engine::Task<> CreateEmpty();
    static engine::Task<> SignInAndEnter(BuildWorldInfo);
    static void EnterWithAccount(const BuildWorldInfo&);
    static engine::Task<> CreateAndEnter(std::string name, std::string levelId);  // outlives the menu

    std::vector<RoamPlace> places_;  // places that need no level store
    std::optional<ContentGrid> grid_;
};

}  // namespace game
