#pragma once

#include <string>

#include "engine/scene/behaviour.h"
#include "engine/ui/canvas/graphic.h"

namespace game {

// Translates a label that no code looks after: a template gives the key.
class LocalizedText final : public engine::Behaviour {
public:
    engine::Ref<engine::ui::canvas::Label> text;  // none: the label on its own object
    std::string localizationKey = "none";

    void Set(std::string key);

    void OnAwake() override;
    void OnDestroy() override;

    static void Describe(engine::Type<LocalizedText>&);

private:
    void ApplyLocalization();
};

}  // namespace game
