#pragma once

#include "engine/render/renderer.h"
#include "engine/scene/behaviour.h"

namespace game {

// Switches its object off as soon as it exists: a help for whoever writes the template.
class EditorOnlyObject final : public engine::Behaviour {
public:
    void OnAwake() override;
    static void Describe(engine::Type<EditorOnlyObject>&);
};

// The renderer on its object is seen only while the level is being edited.
class EditorOnlyRenderer final : public engine::Behaviour {
public:
    void Apply();
    void Hide() { Show(false); }

    void OnAwake() override;
    static void Describe(engine::Type<EditorOnlyRenderer>&);

private:
    void ApplyOnStateChange(bool) { Apply(); }
    void Show(bool) const;
};

}  // namespace game
