#include "game/framework/ui/pad_hints.h"

#include <algorithm>
#include <optional>

#include "engine/input/input.h"
#include "engine/ui/doc/basics.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/input/hands.h"
#include "game/framework/ui/screens/pad_keyboard.h"

using namespace engine;

namespace game {

namespace doc = engine::ui::doc;

bool UsesPad() {
    static std::optional<bool> pad;  // kept from screen to screen. No value: nobody has pressed anything yet
    for (const Key key : Input::HeldKeys())
        if (key < Key::MouseLeft || key > Key::Mouse9) pad = key >= Key::PadA && key <= Key::PadRight;
    // only when the click ends: hiding the hints moves the page, and the click would miss its button
    if (Input::Released(Key::MouseLeft)) pad = false;
    if (PadKeyboard::IsOpen() || Length(Hands::PadStick()) > 0.6f) pad = true;
    return pad.value_or(!Input::PadNames().empty());
}

static void AddLabel(doc::Element& line, std::string_view text, std::string_view look) {
    doc::Label& label = *line.AddNew<doc::Label>();
    label.picks = false;
    label.SetClasses(look);
    label.Set(text);
}

void ShowPadHints(doc::Element& root, std::span<const PadHint> hints) {
    constexpr float kHeight = 32;  // as in the style .pad-hints
    constexpr std::string_view kName = "pad-hints";
    const PadHint* const wanted = UsesPad() && !hints.empty() ? hints.data() : nullptr;
    const auto shown = std::ranges::find(root.Children(), kName, &doc::Element::Name);
    const bool isShown = shown != root.Children().end();
    if (wanted == (isShown ? std::any_cast<const PadHint*>((*shown)->data) : nullptr)) return;

    if (isShown) (*shown)->Remove();
    root.Inline().Bottom(wanted ? kHeight : 0);
    if (!wanted) return;
    doc::Element& line = *root.AddNew();
    line.SetName(kName);
    line.SetClasses(kName);
    line.picks = false;
    line.data = wanted;
    for (const auto& [button, does] : hints) {
        AddLabel(line, button, "pad-hints__button loc");
        AddLabel(line, does, "pad-hints__does loc");
    }
    LocalizeTree(line);
}

}  // namespace game
