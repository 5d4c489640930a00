#pragma once

#include "engine/render/light.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/presets/asset_options.h"
#include "game/framework/ui/binding/observable_value.h"

namespace game {

enum class LampSides { None = 0, Left = 2, Right = 8 };
inline void Describe(engine::Type<LampSides>& t) {
    t.Name("Tests.LampSides")
        .Flags()
        .Value("None", LampSides::None)
        .Value("Left", LampSides::Left)
        .Value("Right", LampSides::Right);
}

// Settings with one row of each kind.
class TorchData final : public BaseInspectableData {
public:
    bool on = true, warm = true, cold = false;
    float range = 5;
    int bulbs = 2, seconds = 10, mount = 0;
    engine::Vec2 spread{1, 1};
    engine::Vec3 aim;
    engine::Colour32 tint{255, 128, 0};
    std::string label = "torch", shade = "OutsideTrackB", style = "dim";
    LampSides sides = LampSides::Right;
    engine::Ref<PresetPropertyOptions> shades;
    engine::Ref<GameObjectPropertyOptions> styles;
    ObservableBool lit{true};

    float shownRange = 0;  // the range that was last applied
    int applied = 0, shownBulbs = 0, pressed = -1;
    bool rangeWasChanging = false, fails = false;
    std::vector<bool> inUse;

    std::string DataGuid() const override { return "torch"; }
    void ApplyPropertyChanges() override {
        applied++;
        if (fails) throw engine::InvalidOperation("blown");
        shownRange = range, shownBulbs = bulbs;
        rangeWasChanging = IsChanging("range");
        lit.SetValue(on);
    }

    void AddRows(RowParent parent) {
        using namespace InspectorControlFactory;
        const auto note = [this](bool used) { inUse.push_back(used); };
        ToggleProperty(*this, "On", "on", parent);
        RangeProperty(*this, "Range", "range", 0, 10, parent,
                      {.changeKnobColorOnDefaultValue = true, .defaultValue = 5, .onSliderSelectionChange = note});
        RangeProperty(*this, "Bulbs", "bulbs", 0, 10, parent);
        Vector2RangeProperty(*this, "Spread", "spread", 0, 4, parent);
        ColorProperty(*this, "Tint", "tint", parent, {.onValueChange = [this] { bulbs = 9; }, .onShowHidePopup = note});
        PresetProperty(*this, "Shade", "shade", shades.Get(), parent);
        DropdownProperty(*this, "Mount", "mount", {"Pole", "WallArm"}, parent);
        StringProperty(*this, "Label", "label", parent);
        Button(*this, "Press", LanguageKey("lamp_press", "Press"), parent, {.args = {7}});
    }
    void CreateControlsUI(engine::ui::doc::Element& parent) override { AddRows(parent); }
    void CreateControlsUI(engine::SceneObject& parent) override {
        using namespace InspectorControlFactory;
        AddRows(parent);
        if (styles) StyleProperty(*this, "Style", "style", styles.Get(), parent);
        ToggleGroupProperty(*this, "Warm", "warm", "torch", parent);
        ToggleGroupProperty(*this, "Cold", "cold", "torch", parent);
        TimeProperty(*this, "Time", "seconds", 0, 100, parent);
        Vector3Property(*this, "Aim", "aim", parent);
        EnumProperty(*this, "Sides", "sides", parent);
        ButtonGrid(*this, "Bulbs", "bulbs", parent, "Press");
    }

    static void Describe(engine::Type<TorchData>& t) {
        t.Name("Tests.TorchData").Base<BaseInspectableData>().With(InspectableGroupingAttribute{"Torch"});
        t.Field("on", &TorchData::on).With(Saveable{"on"});
        t.Field("range", &TorchData::range).With(Saveable{"range"}, InspectableConditionalAttribute{"lit"});
        t.Field("bulbs", &TorchData::bulbs).With(Saveable{"bulbs"});
        t.Field("spread", &TorchData::spread).With(Saveable{"spread"});
        t.Field("tint", &TorchData::tint).With(Saveable{"tint"});
        t.Field("shade", &TorchData::shade).With(Saveable{"shade"});
        t.Field("mount", &TorchData::mount).With(Saveable{"mount"});
        t.Field("label", &TorchData::label).With(Saveable{"label"});
        t.Field("style", &TorchData::style).With(Saveable{"style"});
        t.Field("warm", &TorchData::warm).With(Saveable{"warm"});
        t.Field("cold", &TorchData::cold).With(Saveable{"cold"});
        t.Field("seconds", &TorchData::seconds).With(Saveable{"seconds"});
        t.Field("aim", &TorchData::aim).With(Saveable{"aim"});
        t.Field("sides", &TorchData::sides).With(Saveable{"sides"});
        t.Field("pressed", &TorchData::pressed).With(Saveable{"pressed"});
        t.Field("lit", &TorchData::lit).Passing();
        t.Method("Press", [](TorchData& torch, int index) { torch.pressed = index; });
    }
};

}  // namespace game
