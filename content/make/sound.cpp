// Sounds, from `.sound` recipes: one line says what is heard. See sound/voices.h for the kinds and their values.
//     sound
//       struck size=1 hard=0.5 ring=0.5 debris=1 tones=34
#include "content/make/recipe.h"
#include "content/make/sound/voices.h"

namespace game::make {
namespace {

Samples ReadStruck(const Node& line) {
    Struck thing;
    thing.size = line.Get("size", thing.size);
    thing.hard = line.Get("hard", thing.hard);
    thing.ring = line.Get("ring", thing.ring);
    thing.debris = line.Get("debris", thing.debris);
    thing.tones = line.Get("tones", thing.tones);
    thing.seed = line.Get("seed", thing.seed);
    thing.blow = line.Get("blow", thing.blow);
    return Play(thing);
}

Samples ReadChime(const Node& line) {
    Chime chime;
    if (!line.plain.empty()) chime.notes.clear();
    for (std::size_t note = 0; note < line.plain.size(); note++) chime.notes.push_back(line.At<float>(note));
    chime.step = line.Get("step", chime.step);
    chime.seconds = line.Get("seconds", chime.seconds);
    chime.attack = line.Get("attack", chime.attack);
    chime.ring = line.Get("ring", chime.ring);
    chime.glide = line.Get("glide", chime.glide);
    chime.bright = line.Get("bright", chime.bright);
    chime.noise = line.Get("noise", chime.noise);
    return Play(chime);
}

Samples ReadHorn(const Node& line) {
    Horn horn;
    if (!line.plain.empty()) horn.notes.clear();
    for (std::size_t note = 0; note < line.plain.size(); note++) horn.notes.push_back(line.At<float>(note));
    horn.seconds = line.Get("seconds", horn.seconds);
    horn.blasts = line.Get("blasts", horn.blasts);
    horn.glide = line.Get("glide", horn.glide);
    horn.bright = line.Get("bright", horn.bright);
    return Play(horn);
}

Samples ReadGround(const Node& line) {
    Ground ground;
    ground.seconds = line.Get("seconds", ground.seconds);
    ground.low = line.Get("low", ground.low);
    ground.high = line.Get("high", ground.high);
    ground.grains = line.Get("grains", ground.grains);
    ground.grain = line.Get("grain", ground.grain);
    ground.rumble = line.Get("rumble", ground.rumble);
    ground.hiss = line.Get("hiss", ground.hiss);
    ground.tone = line.Get("tone", ground.tone);
    ground.seed = line.Get("seed", ground.seed);
    return Play(ground);
}

Samples ReadCrowd(const Node& line) {
    Crowd crowd;
    crowd.seconds = line.Get("seconds", crowd.seconds);
    crowd.voices = line.Get("voices", crowd.voices);
    crowd.excitement = line.Get("excitement", crowd.excitement);
    crowd.cheers = line.Get("cheers", crowd.cheers);
    crowd.shouts = line.Get("shouts", crowd.shouts);
    crowd.groans = line.Get("groans", crowd.groans);
    crowd.seed = line.Get("seed", crowd.seed);
    return Play(crowd);
}

constexpr struct {
    std::string_view word;
    Samples (*read)(const Node&);
} kKinds[] = {
    {"struck", ReadStruck}, {"chime", ReadChime}, {"horn", ReadHorn}, {"ground", ReadGround}, {"crowd", ReadCrowd}};

const engine::Maker sound{".sound", 7, [](const Node& recipe, std::string_view path) -> MadeFiles {
                              if (recipe.children.size() != 1) recipe.Fail("A sound has one line below it");
                              const Node& line = recipe.children.front();
                              for (const auto& [word, read] : kKinds) {
                                  if (word != line.word) continue;
                                  Samples made = read(line);
                                  Level(made, kAverage, kPeak);
                                  return {{std::string(path) + ".flac", SoundFile(made)}};
                              }
                              line.Fail("There is no sound \"" + line.word + "\"");
                          }};

}  // namespace
}  // namespace game::make
