#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "game/modes/roam/event_mode.h"

// All kinds of events. Each enters itself, from its own file:
//     static const FreeroamEventCatalog::Entry<TagMode> entry(FreeroamEventType::Tag);
namespace game::FreeroamEventCatalog {

using Maker = std::unique_ptr<EventModeBase> (*)();
void Register(FreeroamEventType, Maker);  // if a type is registered twice, the first maker counts

template <class Mode> struct Entry {
    explicit Entry(FreeroamEventType type) {
        Register(type, [] -> std::unique_ptr<EventModeBase> { return std::make_unique<Mode>(); });
    }
};

std::span<const FreeroamEventType> Implemented();  // in the order of menus
bool IsImplemented(FreeroamEventType);
std::unique_ptr<EventModeBase> Create(FreeroamEventType);  // nullptr: the event doesn't exist

std::string_view MemberName(FreeroamEventType);     // "BestScore2Min": in paths, keys and on the backend
std::string_view InvariantName(FreeroamEventType);  // "Judge's Call": in levels. "Event" for what is unknown
std::string DisplayName(FreeroamEventType);         // for players
std::string Objective(FreeroamEventType);           // empty for what is unknown, like the next
std::string WinCondition(FreeroamEventType);
bool NeedsRival(FreeroamEventType);

}  // namespace game::FreeroamEventCatalog
