#pragma once

#include <functional>
#include <string>

#include "engine/core/event.h"
#include "engine/core/task.h"
#include "game/framework/localization/language_key.h"

// What players have made and the disk doesn't take: it is full, or the game's folder is gone. They read so at once, and once as long as
// that lasts. The work stays in memory and is tried again every few seconds, and nobody leaves the game without a question until it is written.
namespace game::UnsavedWork {

// Calls `write`, which throws if it fails, at once and as often as it takes, but only while this player plays. `key` says what is
// written: a later write of it takes the place of one that waits. `name`: what the player calls it.
void Write(const std::string& key, LanguageKey name, std::function<void()> write);
// The same for what has failed already, if the player has been told.
void TryAgain(const std::string& key, LanguageKey name, std::function<void()> write);
void Forget(const std::string& key);  // it was saved elsewhere, or deleted
bool Waits(const std::string& key);
LanguageKey Named(std::string_view);  // what has a name of its own

inline constinit engine::Event<> beforeLeaving;  // for open work that is written only now and then
// Tries all once more. If anything still can't be written, the player chooses. False: they stay.
engine::Task<bool> MayLeave();

}  // namespace game::UnsavedWork
