#include "game/replay/overlay/elements.h"

#include "engine/assets/assets.h"
#include "engine/ui/doc/markup.h"

using namespace engine;

namespace game::overlays {

Element& CloneInto(Element& parent, std::string_view document) {
    const std::string path = "UI/" + std::string(document);
    const auto* markup = Assets::Load<doc::Markup>(path);
    if (!markup) throw ArgumentError("There is no document " + path);
    Element& clone = *markup->CloneInto(parent);
    for (const auto& label : clone.FindAll<Label>()) label->SetMarkup(false);
    return clone;
}

Element& Part(Element& scope, std::string_view name, doc::Word cls) {
    if (const auto found = scope.Find(name, cls)) return *found;
    throw ArgumentError("A replay graphic lacks its part " + std::string(name.empty() ? cls.Text() : name));
}

Label& LabelIn(Element& scope, std::string_view name) { return dynamic_cast<Label&>(Part(scope, name)); }

void Apply(Element& element, const Pose& pose) {
    Move(element, pose.offset);
    element.Inline().Scale(pose.scale).Rotate(pose.rotation).Opacity(Clamp01(pose.alpha));
}

void SlideIn(Element& block, float progress, float from) {
    progress = Clamp01(progress);
    Move(block, {(1 - OutCubic(progress)) * from, 0});
    block.Inline().Opacity(progress);
}

bool Show(Element& element, bool shown) {
    static const doc::Word kOff = "overlay--off";
    element.Class(kOff, !shown);
    return shown;
}

// Uncovers a card. The clip moves one way and the card in it the other, so the card stands still and needs no new layout.
bool Wipe(Element& host, Element& clip, Element& card, Element* shard, const WipeState& wipe) {
    static const doc::Word kWiping = "is-wiping", kSharding = "is-sharding";
    const bool sharding = shard && wipe.shardFrom < wipe.shardTo;
    host.Class(kWiping, wipe.reveal < 1), host.Class(kSharding, sharding);
    const Rect box = clip.Layout();
    if (wipe.reveal < 1 && !(box.width > 0)) return false;
    const float covered = wipe.reveal < 1 ? (1 - wipe.reveal) * box.width : 0;
    Move(clip, {-covered, 0}), Move(card, {covered, 0});
    if (sharding)
        shard->Inline().Left(box.x + box.width * wipe.shardFrom).Width((wipe.shardTo - wipe.shardFrom) * box.width);
    return true;
}

}  // namespace game::overlays
