#pragma once

#include <array>
#include <string>
#include <string_view>

#include "engine/core/event.h"
#include "engine/ui/doc/basics.h"

namespace engine::ui::doc {
class TextField;
}

namespace game {

// How a prompt is meant: as letters to be painted, as a design, or as a character. Three chips; a passage in quotes in the
// field that it watches chooses the letters once, until the player makes a choice.
class PromptTypeToggle final : public engine::ui::doc::Element {
public:
    enum class PromptType { Text, Design, Character };

    PromptTypeToggle();

    float referenceWidth = 720, minScale = 0.55f, magnification = 1.4f;
    engine::Event<PromptType> changed;

    PromptType Selected() const { return selected_; }
    void Select(PromptType);
    void SetCharacterVisible(bool);
    void BindAutoDetect(const engine::ui::doc::Ptr<engine::ui::doc::TextField>&);

    std::string_view ServerKey() const;
    static PromptType FromServerKey(std::string_view);     // returns Design for an unknown key
    static std::string_view UnwrapType(std::string_view);  // a stored prompt without "Render this as a design: "

    static void Describe(engine::Type<PromptTypeToggle>&);

private:
    void Mark();

    std::array<engine::ui::doc::Ptr<engine::ui::doc::Button>, 3> chips_;
    PromptType selected_ = PromptType::Design;
    bool autoFlickedToText_ = false;
};

}  // namespace game
