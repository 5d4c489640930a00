#include "game/levels/objects/course/event_beacon.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/texture.h"
#include "game/editor/entity_data/material_cache.h"
#include "game/editor/inspector/help.h"
#include "game/levels/objects/data_component.h"

namespace game {

static const FreeroamEventNames& NamesOf(std::string_view name) {
    const auto all = FreeroamEventNames::All();
    const auto found = std::ranges::find(all, name, &FreeroamEventNames::name);
    return found == all.end() ? all[0] : *found;
}

FreeroamEventType EventBeaconData::ModeType() const { return NamesOf(eventType).type; }
std::string EventBeaconData::ModeKey() const { return std::string(NamesOf(eventType).member); }

std::vector<std::string> EventBeaconData::ModeNames() {
    std::vector<std::string> names;
    for (const FreeroamEventNames& one : FreeroamEventNames::All()) names.emplace_back(one.name);
    return names;
}

void EventBeaconData::OnEnable() {
    BaseInspectableData::OnEnable();
    if (std::ranges::count(active, this, &Ref<EventBeaconData>::Get) == 0) active.emplace_back(this);
}
void EventBeaconData::OnDisable() {
    BaseInspectableData::OnDisable();
    std::erase_if(active, [this](const auto& one) { return !one || one == this; });
}

void EventBeaconData::ApplyPropertyChanges() {
    static const Property _MainTex{"_MainTex"};
    if (beam) beam->SetActive(showBeacon);
    const Texture* const icon = Assets::Load<Texture>("UI/Icons/Events/" + ModeKey());
    if (iconRenderer && icon) MaterialCache::Assign(iconRenderer.Get(), _MainTex, icon);
}

void EventBeaconData::CreateControlsUI(SceneObject& parent) {
    DropdownProperty(*this, "Event", "m_eventType", ModeNames(), parent);
    StringProperty(*this, "Name", "m_label", parent);
    RangeProperty(*this, "Bots", "m_bots", 0, 8, parent);
    ToggleProperty(*this, "Show Beacon", "m_showBeacon", parent);
}

void EventBeaconData::Describe(Type<EventBeaconData>& t) {
    t.Name("EventBeaconData").Base<BaseInspectableData>();
    t.Field("m_eventType", &EventBeaconData::eventType).With(Saveable{"event_type"});
    t.Field("m_label", &EventBeaconData::label).With(Saveable{"label"});
    t.Field("m_bots", &EventBeaconData::bots)
        .With(Saveable{"bots"}, InspectableHelpAttribute{"So many computers take part"});
    t.Field("m_showBeacon", &EventBeaconData::showBeacon).With(Saveable{"show_beacon"});
    t.Field("m_beam", &EventBeaconData::beam);
    t.Field("m_iconRenderer", &EventBeaconData::iconRenderer);
}

}  // namespace game
