#include "game/replay/director/commentary/commentary.h"

#include <algorithm>
#include <ranges>

#include "engine/assets/file_kind.h"
#include "engine/audio/sound_file.h"
#include "engine/types/type.h"
#include "game/data/store/settings.h"
#include "game/framework/collections/stable_sort.h"
#include "game/framework/localization/language.h"
#include "game/replay/music/catalogue.h"

using namespace engine;

namespace game::ReplayCommentary {

struct VoiceManifest {
    std::map<std::string, Take> clips;  // by the path below the language's folder

    static void Describe(Type<VoiceManifest>& t) {
        t.Name("ReplayCommentary.VoiceManifest"), t.Field("clips", &VoiceManifest::clips);
    }
};

namespace {

using Database::SystemPropertyEnum;

constexpr std::string_view kVoicePrefix = "voice:", kExchangeFolder = "exchanges/";
constexpr std::size_t kRememberedReplays = 5;

const Script& Load() { return Catalogue<Script>("Replay/ReplayCommentary", Parse); }

struct Voices {
    std::string language, folder;  // folder is empty if there are no recordings
    Ref<const Object> source;      // the manifest; without one, any recording
    std::map<std::string, Take> takes;

    bool TakeFrom(const std::string& candidate) {
        folder = "Replay/Voice/" + candidate + "/";
        if (const auto* manifest = Assets::Load<TextAsset>(folder + "manifest")) source = manifest, TakeListed(*manifest);
        for (const std::string& file : Assets::Names(folder + std::string(kExchangeFolder)))
            TakeUnlisted(file.substr(0, file.rfind('.')));
        if (!source) folder.clear();
        return bool(source);
    }

    void TakeListed(const TextAsset& text) {
        auto manifest = FromJson<VoiceManifest>(text.Text());
        for (auto& [path, take] : manifest.clips) {
            if (!path.starts_with(kExchangeFolder)) continue;
            if (take.exchangeId.empty()) take.exchangeId = path.substr(0, path.rfind('.')).substr(kExchangeFolder.size());
            StableSort(take.turns, {}, &TakeTurn::start);
            takes[take.exchangeId] = take;
        }
    }

    // For a recording that the manifest doesn't list. Its lines share the time by their length.
    void TakeUnlisted(const std::string& name) {
        const std::string id = name.substr(folder.size() + kExchangeFolder.size());
        const auto exchange = std::ranges::find(Load().exchanges, id, &Exchange::id);
        const auto* clip =
            takes.contains(id) || exchange == Load().exchanges.end() ? nullptr : Assets::Load<AudioClip>(name);
        if (!clip) return;
        if (!source) source = clip;
        Take& take = takes[id] = {.exchangeId = id, .duration = clip->Length(), .turns = {}};
        std::size_t letters = 0;
        for (const Line& line : exchange->turns) letters += line.text.size();
        float at = 0;
        for (const Line& line : exchange->turns) {
            const float end = at + take.duration * float(line.text.size()) / float(letters);
            take.turns.push_back({int(take.turns.size()), line.persona, line.speaker, at, end});
            at = end;
        }
    }
};

const Voices& CurrentVoices() {
    static std::optional<Voices> voices;
    std::string language(Language::ISOCode());
    for (char& letter : language) letter = char(std::tolower(static_cast<unsigned char>(letter)));
    if (!voices || voices->language != language || !voices->source) {
        voices.emplace().language = language;
        if (!voices->TakeFrom(language)) voices->TakeFrom("en");
    }
    return *voices;
}

// Lines of the stored text, one for each replay and the oldest first: its id, then the keys of what was said.
std::vector<std::string> VoiceHistory(std::string_view exceptReplay) {
    const auto stored = Database::GetSystemProperty(SystemPropertyEnum::ReplayVoicesHeard);
    std::vector<std::string> lines;
    if (stored)
        for (const auto letters : std::views::split(stored->valString, '\n'))
            if (const std::string_view line(letters); !line.empty() && line.substr(0, line.find(' ')) != exceptReplay)
                lines.emplace_back(line);
    return lines;
}

}  // namespace

bool Exchange::HasTag(std::string_view tag) const { return std::ranges::count(tags, tag); }

bool Exchange::AllowsMode(std::string_view mode) const {
    return modes.empty() || std::ranges::count(modes, "any") || std::ranges::count(modes, mode);
}

bool Take::Fits(const Exchange& exchange) const {
    const auto namesALine = [&](const TakeTurn& turn) { return turn.index >= 0 && turn.index < std::ssize(exchange.turns); };
    return duration > 0 && !turns.empty() && std::ranges::all_of(turns, namesALine);
}

Pairing Script::DefaultBooth() const {
    for (const Pairing& booth : booths)
        if (personas.contains(booth.pbp) && personas.contains(booth.color)) return booth;
    const auto firstInRole = [&](std::string_view role) {
        const auto found = std::ranges::find(personas, role, [](const auto& entry) { return entry.second.role; });
        return found == personas.end() ? "" : found->first;
    };
    return {firstInRole("pbp"), firstInRole("color")};
}

Script Parse(std::string_view json) {
    Script script = FromJson<Script>(json);
    for (Exchange& exchange : script.exchanges) {
        std::erase_if(exchange.turns, [](const Line& line) { return line.text.empty(); });
        for (int index = 0; Line & line : exchange.turns) {
            if (line.id.empty()) line.id = exchange.id + "_t" + std::to_string(index);
            index++;
        }
    }
    return script;
}

std::span<const Exchange> Exchanges() { return Load().exchanges; }
Pairing DefaultBooth() { return Load().DefaultBooth(); }

const Persona* FindPersona(const std::string& id) {
    const auto found = Load().personas.find(id);
    return found == Load().personas.end() ? nullptr : &found->second;
}

void Seat(ReplayEdit& edit) {
    if (edit.commentary.pbp == ReplayBooth::None) edit.commentaryOn = false;
    const Pairing booth = DefaultBooth();
    edit.commentary = {booth.pbp, booth.color};
}

// ---- Voices

void MakeVoicesSoon() { Assets::MakeSoon("Replay/Voice/en"); }

Task<> LoadVoices() { co_await Assets::LoadLater<TextAsset>("Replay/Voice/en/manifest"); }

const Take* FindTake(const std::string& exchangeId) {
    const auto& takes = CurrentVoices().takes;
    const auto found = takes.find(exchangeId);
    return found == takes.end() ? nullptr : &found->second;
}

std::string_view VoiceKey(std::string_view sound) {
    return sound.starts_with(kVoicePrefix) ? sound.substr(kVoicePrefix.size()) : "";
}

Task<Response<Ref<AudioClip>>> ResolveVoice(std::string sound, Cancel cancel) {
    const std::string folder = CurrentVoices().folder, key(VoiceKey(sound));
    if (folder.empty() || key.empty()) co_return Error("No commentator voice for " + sound);
    const Ref<AudioClip> asset = co_await Assets::LoadLater<AudioClip>(folder + key);
    if (cancel.Requested()) co_return Cancelled();
    if (!asset) co_return Error("Missing commentator clip " + key);
    std::vector<float> samples(std::size_t(asset->Frames()) * asset->Channels());
    if (samples.empty() || !asset->Read(0, samples)) co_return Error("Unreadable commentator clip " + key);
    AudioClip& copy = AudioClip::Create(key, asset->Frames(), asset->Channels(), asset->Rate());
    copy.Write(0, samples);
    co_return Ref<AudioClip>(&copy);
}

// ---- Settings

bool Muted() {
    const auto stored = Database::GetSystemProperty(SystemPropertyEnum::ReplayCommentaryOff);
    return stored && stored->valBool;
}

void SetMuted(bool muted) { Database::SetSystemProperty(SystemPropertyEnum::ReplayCommentaryOff, muted); }

std::set<std::string> RecentVoices(std::string_view replayId) {
    std::set<std::string> keys;
    for (const std::string& line : VoiceHistory(replayId))
        for (const auto key : std::views::split(line, ' ') | std::views::drop(1)) keys.emplace(std::string_view(key));
    return keys;
}

void RememberVoices(std::string_view replayId, const std::set<std::string>& heard) {
    const std::vector<std::string> older = VoiceHistory(replayId);
    std::string text;
    for (const std::string& line : std::span(older).last(std::min(older.size(), kRememberedReplays - 1)))
        text += line + "\n";
    text += replayId;
    for (const std::string& key : heard) text += " " + key;
    Database::SetSystemProperty(SystemPropertyEnum::ReplayVoicesHeard, std::string_view(text));
}

// ---- The keys of the files

void Persona::Describe(Type<Persona>& t) {
    t.Name("ReplayCommentary.Persona");
    t.Field("name", &Persona::name), t.Field("role", &Persona::role), t.Field("color", &Persona::hex);
}

void Pairing::Describe(Type<Pairing>& t) {
    t.Name("ReplayCommentary.Pairing");
    t.Field("pbp", &Pairing::pbp), t.Field("color", &Pairing::color);
}

void Line::Describe(Type<Line>& t) {
    t.Name("ReplayCommentary.Line");
    t.Field("id", &Line::id), t.Field("speaker", &Line::speaker), t.Field("persona", &Line::persona),
        t.Field("text", &Line::text);
}

void Exchange::Describe(Type<Exchange>& t) {
    t.Name("ReplayCommentary.Exchange");
    t.Field("id", &Exchange::id), t.Field("tags", &Exchange::tags), t.Field("intensity", &Exchange::intensity);
    t.Field("modes", &Exchange::modes), t.Field("lines", &Exchange::turns);
}

void Script::Describe(Type<Script>& t) {
    t.Name("ReplayCommentary.Script");
    t.Field("personas", &Script::personas), t.Field("booths", &Script::booths), t.Field("exchanges", &Script::exchanges);
}

void TakeTurn::Describe(Type<TakeTurn>& t) {
    t.Name("ReplayCommentary.TakeTurn");
    t.Field("index", &TakeTurn::index), t.Field("persona", &TakeTurn::persona), t.Field("speaker", &TakeTurn::speaker);
    t.Field("start", &TakeTurn::start), t.Field("end", &TakeTurn::end);
}

void Take::Describe(Type<Take>& t) {
    t.Name("ReplayCommentary.Take");
    t.Field("exchangeId", &Take::exchangeId), t.Field("durationSeconds", &Take::duration), t.Field("turns", &Take::turns);
}

}  // namespace game::ReplayCommentary
