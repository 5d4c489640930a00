#include "game/editor/scopes/plot_data.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/lines.h"
#include "engine/render/material.h"
#include "engine/render/shader.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/inspector/attributes.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/scopes/world_record.h"
#include "game/framework/localization/language.h"
#include "game/framework/rendering/property_blocks.h"
#include "game/framework/util/random_id.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

static constexpr float kLineWidth = 0.5f, kFillAlpha = 0.15f;

const std::string& PlotData::PlotId() {
    if (plotId_.empty()) plotId_ = RandomId(12);
    return plotId_;
}

// Friends tell their plots apart by the colours, so a new plot gets one that no other has, as long as there is any.
void PlotData::ChooseColour() {
    static constexpr Colour kColours[] = {{0.2f, 0.8f, 1},  {1, 0.55f, 0.1f},   {0.45f, 0.95f, 0.3f},
                                          {1, 0.3f, 0.65f}, {1, 0.95f, 0.25f},  {0.6f, 0.4f, 1},
                                          {1, 1, 1},        {0.9f, 0.15f, 0.1f}};
    const auto all = Find::All<PlotData>(Inactive::Include);
    const auto isTaken = [&](Colour colour) {
        return std::ranges::any_of(all, [&](const PlotData* plot) { return plot != this && Near(plot->color_, colour); });
    };
    const auto free = std::ranges::find_if_not(kColours, isTaken);
    if (isTaken(color_) && free != std::end(kColours)) color_ = *free;
}

std::string PlotData::Around(const Component& part) {
    if (!idAt) return "";
    const Transform* top = &part.GetTransform();  // the topmost object, since only that is sure to lie within the plot
    for (const Transform* above = top; above; above = above->Parent())
        if (above->Get<RuntimeEntityBase>()) top = above;
    return idAt(top->Position());
}

PlotArea PlotData::AreaOf(const PropertyMap& saved) {
    const auto number = [&](const char* key, float usual) {
        const auto found = saved.find(key);
        const float* const value = found == saved.end() ? nullptr : found->second.As<float>();
        return value ? *value : usual;
    };
    const auto text = [&](const char* key) {
        const auto found = saved.find(key);
        const std::string* const value = found == saved.end() ? nullptr : found->second.As<std::string>();
        return value ? *value : std::string();
    };
    const auto most = saved.find("maxObjects");
    const int* const objects = most == saved.end() ? nullptr : most->second.As<int>();
    PlotArea area;
    area.id = text("plotId");
    area.assignedUserId = text("assignedUserId");
    area.size = {number("plotWidth", 40), number("plotHeight", 20), number("plotDepth", 40)};
    area.maxObjects = std::max(objects ? *objects : 200, 1);
    return area;
}

// A copy of a plot is another plot, so it gets an id and a colour of its own.
void PlotData::OnEnableStateChanged(bool enabled) {
    copied_ = {};
    if (!enabled) return;
    copied_ = RuntimeEditorEvents::OnEntityDuplicated.Add([this](EntityRef copy) {
        if (&copy->GetObject() == &GetObject()) plotId_.clear(), ApplyPropertyChanges();
    });
}

static void DrawEdges(LineRenderer& line, Vec3 half) {
    static constexpr Vec3 kWay[] = {{-1, -1, -1}, {1, -1, -1}, {1, -1, 1}, {-1, -1, 1}, {-1, -1, -1}, {-1, 1, -1},
                                    {1, 1, -1},   {1, 1, 1},   {-1, 1, 1}, {-1, 1, -1}, {1, 1, -1},   {1, -1, -1},
                                    {1, -1, 1},   {1, 1, 1},   {-1, 1, 1}, {-1, -1, 1}};
    std::vector<Vec3> points;
    for (const Vec3 corner : kWay) points.push_back({corner.x * half.x, corner.y * half.y, corner.z * half.z});
    line.SetPoints(points);
}

void PlotData::ApplyPropertyChanges() {
    if (plotId_.empty() && IsEditing()) ChooseColour();
    PlotId();
    const Vec3 size{width, height, depth};
    if (!wireframe_) {
        static const Ref<Material> material = &Material::Create(*Assets::Load<Shader>("Sprites/Default"));
        wireframe_ = &SceneObject::Create("PlotWireframe");
        wireframe_->GetTransform().SetParent(&GetTransform(), Keep::Local);
        auto& line = wireframe_->Add<LineRenderer>();
        line.look.width = Curve::Constant(kLineWidth);
        line.inWorld = false;
        line.SetSharedMaterial(material.Get());
        line.SetCastShadows(Shadows::Off);
        line.SetReceiveShadows(false);
    }
    auto& line = *wireframe_->Get<LineRenderer>();
    line.look.colours = {{{color_, 0}}, {{1, 0}}};
    DrawEdges(line, size / 2);
    if (!fill_) return;
    static const Property _Color{"_Color"};
    fill_->GetTransform().SetLocalPosition({0, -height / 2, 0});
    fill_->GetTransform().SetLocalScale(size);
    if (auto* renderer = fill_->Get<Renderer>())
        MaterialPropertyBlockPool::Get(renderer)->Set(_Color, color_.WithAlpha(kFillAlpha));
}

void PlotData::CreateControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Width", "m_plotWidth", 5, 200, parent);
    RangeProperty(*this, "Height", "m_plotHeight", 5, 100, parent);
    RangeProperty(*this, "Depth", "m_plotDepth", 5, 200, parent);
    RangeProperty(*this, "Max Objects", "m_maxObjects", 10, 1000, parent);
    ColorProperty(*this, "Plot Color", "m_plotColor", parent);
    std::vector<std::string> players = PlayerOptionsProvider ? PlayerOptionsProvider() : std::vector<std::string>();
    if (players.empty()) players = {Unassigned};
    // Adds the plot's player to the list, since they may be away.
    const std::string name = assignedUserName_, id = assignedUserId_;
    if (std::ranges::find(players, name) == players.end()) players.push_back(name);
    const auto changed = [this, name, id] {
        const bool isSomebody = assignedUserName_ != Unassigned && ResolveUserId;
        assignedUserId_ = assignedUserName_ == name ? id : isSomebody ? ResolveUserId(assignedUserName_) : "";
    };
    std::vector<std::string> shown = players;
    std::ranges::replace(shown, std::string(Unassigned), Language::GetTranslation({Unassigned, Unassigned}));
    // shows names as they are: DropdownProperty would put spaces before their capitals
    DropdownIndexProperty(*this, "Assigned Player", "m_assignedUserName", shown, parent, {.onValueChange = changed},
                          players);
}

void PlotData::Describe(Type<PlotData>& t) {
    t.Name("KRB.RuntimeEditor.PlotData").Base<BaseInspectableData>();
    t.Field("m_plotId", &PlotData::plotId_).With(Saveable{"plotId"});
    t.Field("m_plotWidth", &PlotData::width).With(Saveable{"plotWidth"});
    t.Field("m_plotHeight", &PlotData::height).With(Saveable{"plotHeight"});
    t.Field("m_plotDepth", &PlotData::depth).With(Saveable{"plotDepth"});
    t.Field("m_plotColor", &PlotData::color_).With(Saveable{"plotColor"});
    t.Field("m_assignedUserId", &PlotData::assignedUserId_).With(Saveable{"assignedUserId"});
    t.Field("m_assignedUserName", &PlotData::assignedUserName_).With(Saveable{"assignedUserName"});
    t.Field("m_maxObjects", &PlotData::maxObjects).With(Saveable{"maxObjects"});
    t.Field("m_fill", &PlotData::fill_);
}

}  // namespace game
