// Commentators, from `.voices` recipes: they speak each exchange of a script (see content/Replay/Voice/README.md).
//     voices script=Replay/ReplayCommentary.json
//       speaker rusty voice=rms pitch=118 melody=1.3 pace=1.05 temper=1        a line for each persona, see speaker.h
#include <algorithm>
#include <map>
#include <vector>

#include "content/make/recipe.h"
#include "content/make/speech/speaker.h"
#include "engine/assets/assets.h"
#include "engine/types/codec.h"
#include "engine/types/type.h"

namespace game::make {
namespace {

using engine::Type;

constexpr float kPause = 0.16f;  // seconds between two lines

// The parts of the script that are needed here.
struct SpokenLine {
    std::string speaker = "pbp", persona, text;

    static void Describe(Type<SpokenLine>& t) {
        t.Name("SpokenLine"), t.Field("speaker", &SpokenLine::speaker), t.Field("persona", &SpokenLine::persona);
        t.Field("text", &SpokenLine::text);
    }
};
struct SpokenExchange {
    std::string id;
    int intensity = 1;  // 1 to 3
    std::vector<SpokenLine> lines;

    static void Describe(Type<SpokenExchange>& t) {
        t.Name("SpokenExchange"), t.Field("id", &SpokenExchange::id), t.Field("intensity", &SpokenExchange::intensity);
        t.Field("lines", &SpokenExchange::lines);
    }
};
struct SpokenScript {
    std::vector<std::map<std::string, std::string>> booths;  // for each booth, which speaker has which seat
    std::vector<SpokenExchange> exchanges;

    static void Describe(Type<SpokenScript>& t) {
        t.Name("SpokenScript"), t.Field("booths", &SpokenScript::booths), t.Field("exchanges", &SpokenScript::exchanges);
    }
};

std::map<std::string, Speaker> ReadSpeakers(const Node& recipe) {
    std::map<std::string, Speaker> speakers;
    for (const Node& line : recipe.children) {
        Speaker& speaker = speakers[line.At<std::string>(0)];
        speaker.voice = line.Get("voice", speaker.voice);
        speaker.pitch = line.Get("pitch", speaker.pitch);
        speaker.melody = line.Get("melody", speaker.melody);
        speaker.pace = line.Get("pace", speaker.pace);
        speaker.temper = line.Get("temper", speaker.temper);
    }
    return speakers;
}

MadeFiles MakeVoices(const Node& recipe, std::string_view path) {
    const auto text = engine::Assets::Read(recipe.Get<std::string>("script"));
    if (!text) recipe.Fail("There is no such script");
    const auto script = engine::FromJson<SpokenScript>(engine::AsText(*text));
    if (script.booths.empty()) recipe.Fail("Nobody sits in the booth");
    const std::map<std::string, Speaker> speakers = ReadSpeakers(recipe);

    MadeFiles made;
    std::string clips;
    for (const SpokenExchange& exchange : script.exchanges) {
        const float excitement = float(std::clamp(exchange.intensity, 1, 3) - 1) / 2;
        Samples sound;
        std::string turns;
        for (std::size_t i = 0; i < exchange.lines.size(); i++) {
            const SpokenLine& line = exchange.lines[i];
            const auto speaker = speakers.find(line.persona.empty() ? script.booths[0].at(line.speaker) : line.persona);
            if (speaker == speakers.end()) recipe.Fail("Nobody speaks for " + exchange.id);
            if (i) sound.resize(sound.size() + std::size_t(kPause * kRate));
            const float start = float(sound.size()) / kRate;
            const Samples spoken = Speak(line.text, speaker->second, excitement);
            sound.insert(sound.end(), spoken.begin(), spoken.end());
            turns += std::string(i ? ", " : "") + R"({"index": )" + std::to_string(i) + R"(, "start": )" + Text(start) +
                     R"(, "end": )" + Text(float(sound.size()) / kRate) + "}";
        }
        const float seconds = float(sound.size()) / kRate;  // counted before the echo, which may overlap with what follows
        sound = OverLoudspeakers(std::move(sound));
        Level(sound, kAverage, kPeak);
        const std::string name = "exchanges/" + exchange.id + ".ogg";
        made[std::string(path) + "/" + name] = MusicFile(sound, 1);
        clips += (clips.empty() ? "" : ",\n") + engine::Quote(name) + R"(: {"durationSeconds": )" + Text(seconds) +
                 R"(, "turns": [)" + turns + "]}";
    }
    Add(made, std::string(path) + "/manifest.json", "{\"clips\": {\n" + clips + "}}\n");
    return made;
}

const engine::Maker voices{".voices", 1, MakeVoices};

}  // namespace
}  // namespace game::make
