#pragma once

#include <string_view>

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace game {

// The player's three choices about transforming. Each run begins with the defaults, whatever the preferences say. The
// values are the same everywhere; a component only adds the events for toggles.
class InputSettings final : public engine::Behaviour {
public:
    static constexpr std::string_view kPrefKeyObjSnapping = "VYRGames.RuntimeEditor.InputSettings.ObjectSnapping";
    static constexpr std::string_view kPrefKeyTrsWorldSpace = "VYRGames.RuntimeEditor.InputSettings.TransformInWorldSpace";
    static constexpr std::string_view kPrefKeyTrsCenterPoint =
        "VYRGames.RuntimeEditor.InputSettings.TransformFromCenterPoint";

    bool invokeEventsOnStart = false;
    engine::WiredEvent<bool> onObjectSnappingChanged, onTransformInWorldSpaceChanged, onTransformFromCenterPointChanged;

    static bool ObjectSnapping() { return objectSnapping_.on; }
    static bool TransformInWorldSpace() { return transformInWorldSpace_.on; }
    static bool TransformFromCenterPoint() { return transformFromCenterPoint_.on; }

    // These change the settings without raising an event.
    static void EnableObjectSnapping(bool on) { objectSnapping_.Set(on); }
    static void EnableTransformInWorldSpace(bool on) { transformInWorldSpace_.Set(on); }
    static void EnableTransformFromCenterPoint(bool on) { transformFromCenterPoint_.Set(on); }

    void SetObjectSnapping(bool);
    void SetTransformInWorldSpace(bool);
    void SetTransformFromCenterPoint(bool);
    void ToggleObjectSnapping() { SetObjectSnapping(!ObjectSnapping()); }
    void ToggleTransformInWorldSpace() { SetTransformInWorldSpace(!TransformInWorldSpace()); }
    void ToggleTransformFromCenterPoint() { SetTransformFromCenterPoint(!TransformFromCenterPoint()); }

    void OnStart() override;

    static void Describe(engine::Type<InputSettings>&);

private:
    struct Setting {
        std::string_view key;
        bool on;

        bool Set(bool);  // true: it has changed
    };
    static inline Setting objectSnapping_{kPrefKeyObjSnapping, true}, transformInWorldSpace_{kPrefKeyTrsWorldSpace, false},
        transformFromCenterPoint_{kPrefKeyTrsCenterPoint, true};
};

}  // namespace game
