#include "game/screens/rooms/host_posters.h"

#include <algorithm>

#include "engine/net/session/network_object.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/types/type.h"
#include "game/framework/core/online_chat.h"

using namespace engine;

namespace game {

void HostPosters::OnSpawned() {
    for (PosterAssignment* slot : Find::All<PosterAssignment>())
        if (slot->GetObject().InScene() == GetObject().InScene()) slots_.push_back(slot);
    std::ranges::sort(slots_, {}, [](const Ref<PosterAssignment>& slot) { return slot->Key(); });
    slots_.resize(std::min(slots_.size(), std::size_t(kMost)));
    IsMine() ? Publish() : Show();
}

void HostPosters::Publish() {
    if (!IsMine()) return;
    for (std::size_t i = 0; i < slots_.size(); i++) {
        netEventIds_.Set(int(i), OnlineChat::Passed(slots_[i]->EventId()));
        slots_[i]->ClearOverride();
    }
}

void HostPosters::Show() {
    if (IsMine()) return;
    for (std::size_t i = 0; i < slots_.size(); i++)
        if (const auto id = netEventIds_[int(i)]; id.empty() || !OnlineChat::IsAllowed()) slots_[i]->ClearOverride();
        else slots_[i]->ApplyOverride(id.Text(), "");
}

void HostPosters::Describe(Type<HostPosters>& t) { t.Name("HostPosters").Base<NetworkBehaviour>(); }

}  // namespace game
