#pragma once

#include "engine/render/renderer.h"
#include "engine/scene/behaviour.h"

namespace game {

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
