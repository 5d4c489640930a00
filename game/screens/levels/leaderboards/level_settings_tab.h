#pragma once

#include <functional>

#include "engine/ui/doc/fields.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/online/levels/published_level.h"

namespace game {

// Lets the owner of a level make its boards seasonal, and choose how long a season is. It works the element
// "season-settings" of a document, which nobody else gets to see.
class LevelSettingsTab : public std::enable_shared_from_this<LevelSettingsTab> {
public:
    // Called when the new settings are on the server and in the level
    using Changed = std::function<void(const RolloverSettings&)>;

    LevelSettingsTab(doc::Element& root, std::shared_ptr<PublishedLevel>, Changed);

    void MakeSeasonal();
    void RequestCadence();

private:
    void Render();
    void Change(RolloverCadence cadence) { storing_ = ChangeSeasons(cadence); }
    engine::Task<> ChangeSeasons(RolloverCadence);
    std::function<void()> WhileAlive(std::function<void()>);

    doc::Ptr<doc::Element> panel_;
    doc::Ptr<doc::Dropdown> cadences_;  // in the order of RolloverCadence
    std::shared_ptr<PublishedLevel> level_;
    RolloverSettings season_;
    Changed changed_;
    engine::Task<> storing_;
};

}  // namespace game
