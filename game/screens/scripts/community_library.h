#pragma once

#include "game/online/levels/community_game_mode.h"
#include "game/scripting/ide/library.h"

namespace game {

// Game modes and mods that players have uploaded: the player's own, or everybody's. Its calls wait for the backend, so use a
// worker thread; on the main thread they throw.
class CommunityLibrarySource final : public IIdeLibrarySource {
public:
    static std::shared_ptr<IIdeLibrarySource> Mine() { return std::make_shared<CommunityLibrarySource>(true); }
    static std::shared_ptr<IIdeLibrarySource> Community() { return std::make_shared<CommunityLibrarySource>(false); }
    explicit CommunityLibrarySource(bool mine) : mine_(mine) {}

    static std::shared_ptr<CommunityGameMode> Fetch(const std::string& objectId);  // null: it doesn't exist any more
    static void StopWaiting();  // makes all calls that wait now throw. Any thread may call it
    static IdeLibraryItem ToItem(const CommunityGameMode&, bool withFiles);

    const Card& About() const override;
    std::vector<IdeLibraryItem> List(std::string_view query) override;
    std::optional<IdeLibraryItem> Item(std::string_view id) override;

private:
    const bool mine_;
};

}  // namespace game
