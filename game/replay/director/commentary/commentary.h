#pragma once

#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/audio/clip.h"
#include "game/framework/core/response.h"
#include "game/replay/edit/replay_edit.h"

// What the commentary is made of: the script in content/Replay/ReplayCommentary.json, and takes of it, spoken or
// recorded, in Replay/Voice/<language>/. Main thread.
namespace game::ReplayCommentary {

struct Persona {
    std::string name, role;  // "pbp" calls the action, "color" has the opinions
    std::string hex;

    engine::Colour Tint() const { return engine::Colour::FromHex(hex).value_or(engine::Colour::White()); }
    static void Describe(engine::Type<Persona>&);
};

struct Pairing {
    std::string pbp, color;

    static void Describe(engine::Type<Pairing>&);
};

struct Line {
    std::string id, speaker = "pbp";
    std::string persona;  // the id of the commentator, if only that one says it
    std::string text;

    static void Describe(engine::Type<Line>&);
};

// A few lines that belong together.
struct Exchange {
    std::string id;
    std::vector<std::string> tags;
    int intensity = 1;  // up to 3
    std::vector<std::string> modes;
    std::vector<Line> turns;

    bool HasTag(std::string_view) const;
    bool AllowsMode(std::string_view) const;
    static void Describe(engine::Type<Exchange>&);
};

struct Script {
    std::map<std::string, Persona> personas;
    std::vector<Pairing> booths;
    std::vector<Exchange> exchanges;

    Pairing DefaultBooth() const;  // a seat that nobody can take is empty
    static void Describe(engine::Type<Script>&);
};

// Where a line lies in a recording, in seconds.
struct TakeTurn {
    int index = 0;
    std::string persona, speaker;
    float start = 0, end = 0;

    static void Describe(engine::Type<TakeTurn>&);
};

// The recording of an exchange.
struct Take {
    std::string exchangeId;
    float duration = 0;
    std::vector<TakeTurn> turns;  // sorted by start

    std::string Key() const { return "exchanges/" + exchangeId; }
    std::string Sound() const { return "voice:" + Key(); }
    bool Fits(const Exchange&) const;
    static void Describe(engine::Type<Take>&);
};

Script Parse(std::string_view json);  // throws FormatError
std::span<const Exchange> Exchanges();
Pairing DefaultBooth();
const Persona* FindPersona(const std::string& id);  // nullptr: there is no such persona
void Seat(ReplayEdit&);                             // puts the default commentators into the edit, in place of any others

void MakeVoicesSoon();        // makes the recordings in the background: the first time, this takes about 15 seconds
engine::Task<> LoadVoices();  // waits until the recordings are made, so that FindTake won't delay a frame
// In the player's language, or if there is none, in English; nullptr: there is neither
const Take* FindTake(const std::string& exchangeId);
std::string_view VoiceKey(std::string_view sound);  // empty: the sound is no recorded line
engine::Task<Response<engine::Ref<engine::AudioClip>>> ResolveVoice(std::string sound,
                                                                    engine::Cancel);  // the caller's to destroy

// Whether the player has muted the commentary. Kept in the save store.
bool Muted();
void SetMuted(bool);
// keys of the lines that were heard in the last replays, without this one
std::set<std::string> RecentVoices(std::string_view replayId);
void RememberVoices(std::string_view replayId, const std::set<std::string>& heard);

}  // namespace game::ReplayCommentary
