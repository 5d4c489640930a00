#include "game/framework/ui/keys_on_top.h"

#include <memory>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "game/framework/core/taken_actions.h"
#include "game/framework/ui/uxml_dialog.h"

using namespace engine;

namespace game {

static int64_t sharedIn = -1;  // the frame in which Share was last called

void KeysOnTop::Share() { sharedIn = Time::Frame(); }

// Keys that a dialog leaves to others. Pointers find what is on top by themselves, and the F keys open tools.
static bool IsForAll(Key key) {
    return (key >= Key::MouseLeft && key <= Key::Mouse9) || (key >= Key::F1 && key <= Key::F12) ||
           (key >= Key::RightShift && key <= Key::LeftAlt);
}

void KeysOnTop::CoverAll() {
    TakenActions::Take();
    for (const Key key : Input::HeldKeys())
        if (!IsForAll(key)) Input::Cover(key);
}

void KeysOnTop::OnUpdate() {
    static_assert(kOrder > UXMLDialog::kOrder);
    const UXMLDialog* const top = UXMLDialog::TopModal();
    if (top && &top->GetObject() == &GetObject() && sharedIn != Time::Frame()) CoverAll();
}

// ---- The focus

static std::weak_ptr<doc::Element> focusBeneath;

void KeysOnTop::TakeFocus(float order) {
    for (const doc::Document* const document : doc::Document::All()) {
        const auto root = document->Root();
        doc::Element* const focused = root && root->OnPanel() ? root->OnPanel()->Focused() : nullptr;
        if (!focused || document->GetObject().Get<KeysOnTop>() || document->settings->order > order) continue;
        focusBeneath = focused->weak_from_this();
        focused->Blur();
    }
}

void KeysOnTop::ReturnFocus() {
    if (const auto element = std::exchange(focusBeneath, {}).lock()) element->Focus();
}

void KeysOnTop::Describe(Type<KeysOnTop>& t) { t.Name("KeysOnTop").Base<Behaviour>(); }

}  // namespace game
