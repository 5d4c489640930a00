#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "game/editor/inspector/base_inspectable_data.h"

namespace game {

struct PlotArea;

// A part of a world in which one player may build, whatever they may do elsewhere. All see its outline.
class PlotData final : public BaseInspectableData {
public:
    static constexpr std::string_view kDataGuid = "scene_plot_data";
    static constexpr const char* Unassigned = "Unassigned";

    // Gives the names of the players who can get the plot. Only set while a world is edited, since only its session knows
    // them
    static inline std::function<std::vector<std::string>()> PlayerOptionsProvider;
    static inline std::function<std::string(const std::string& name)> ResolveUserId;

    // The id of the plot on which the component's topmost object stands; "": none. Whoever has the world open says where the
    // plots lie, since what is built on a plot may be loaded before the plot.
    static std::string Around(const engine::Component&);
    static inline std::function<std::string(engine::Vec3)> idAt;

    float width = 40, height = 20, depth = 40;  // metres
    int maxObjects = 200;

    const std::string& PlotId();  // makes an id when it is first called

    static PlotArea AreaOf(const PropertyMap& saved);  // size and shape only, not the position

    std::string DataGuid() const override { return std::string(kDataGuid); }
    std::string GlobalSettingsTag() const override { return "BUILD_PLOT"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    static void Describe(engine::Type<PlotData>&);

private:
    void OnEnableStateChanged(bool enabled) override;
    void ChooseColour();

    std::string plotId_, assignedUserId_, assignedUserName_ = Unassigned;
    engine::Colour color_{0.2f, 0.8f, 1};
    engine::Ref<engine::SceneObject> fill_, wireframe_;
    engine::Subscription copied_;
};

}  // namespace game
