#include "game/screens/podium/podium_nameplates.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "game/driving/factory/cameras.h"
#include "game/framework/ui/menu_keys.h"

using namespace engine;

namespace game {

using Plates = FreestylePodiumNameplates;

static constexpr float kBetween = 4;

doc::PanelSettings* Plates::CreatePanelSettings() { return &UIPanelSettingsFactory::CreateDialog(85); }

Plates& Plates::Create(std::vector<Card> cards) {
    auto& plates = Assets::Instantiate<Plates>("UI/FreestylePodiumNameplates");
    plates.cards_ = std::move(cards);
    return plates;
}

bool Plates::WireUI(doc::Element& root) {
    const auto all = root.Find("podium");
    if (!all) return false;
    all->Clear();
    elements_.clear();
    for (const Card& card : cards_) {
        const auto box = all->AddNew();
        box->Class("podium-card");
        box->AddNew()->SetClasses("podium-trophy rank-" + std::to_string(card.rank));
        const auto column = box->AddNew();
        column->Class("podium-textcol");
        const auto line = [&](const char* cls, const std::string& text) {
            const auto label = column->AddNew<doc::Label>();
            label->SetMarkup(false);  // a name is a player's own text
            label->Class(cls);
            label->Set(text);
        };
        line("podium-truck", card.truckName);
        line("podium-driver", card.driverName);
        if (!card.reward.empty()) line("podium-reward", card.reward);
        elements_.push_back(box);
    }
    return true;
}

void Plates::OnLateUpdate() {
    const Camera* const camera = Generator::Cameras::CurrentRenderCamera();
    if (!IsWired() || !camera || !Root()->OnPanel()) return;
    // From the last place to the first, so that a card that would touch another one is placed above it.
    taken_.clear();
    const Rect window = Root()->Layout();
    const float left = IsUpright(window.width / window.height) ? 0 : kResultsWidth;
    for (std::size_t i = elements_.size(); i-- > 0;) {
        const Vec3 head = camera->ToScreen(cards_[i].worldHead);
        const bool ahead = head.z > 0.1f;
        elements_[i]->Class("hidden", !ahead);
        if (!ahead) continue;
        const Vec2 at = Root()->OnPanel()->FromScreen({head.x, head.y});
        Rect card = elements_[i]->Layout();
        card.x = std::clamp(at.x - card.width / 2, left, std::max(window.width - card.width, left));
        card.y = at.y - card.height;
        for (const Rect& other : taken_)
            if (card.Overlaps(other)) card.y = other.y - card.height - kBetween;
        taken_.push_back(card);
        elements_[i]->Inline().Translate(doc::Shift{card.x, card.y});
    }
}

void Plates::Describe(Type<Plates>& t) { t.Name("FreestylePodiumNameplates").Base<UXMLController>(); }

}  // namespace game
