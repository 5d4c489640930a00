#pragma once

#include <functional>
#include <string>
#include <vector>

#include "game/editor/inspector/base_inspectable_data.h"

namespace game {

struct PlotArea;

// A part of a world in which one player may build, whatever they may do elsewhere. All see its outline.
class PlotData final : public BaseInspectableData {
public:
    static constexpr std::string_view kDataGuid = "scene_plot_data";
    static constexpr const char* Unassigned = "Unassigned";

    // Gives the names that can be chosen. Only set while somebody edits who knows them
    static inline std::function<std::vector<std::string>()> PlayerOptionsProvider;
    static inline std::function<std::string(const std::string& name)> ResolveUserId;

    // The id of the plot in which that is built; "": in none. Whoever has the world open says where they lie: what is built on a
    // plot may be there before the plot.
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

    std::string plotId_, assignedUserId_, assignedUserName_ = Unassigned;
    engine::Colour color_{0.2f, 0.8f, 1};
    engine::Ref<engine::SceneObject> fill_, wireframe_;
};

}  // namespace game
