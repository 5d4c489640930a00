#include "content/make/speech/speaker.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <mutex>
#include <string_view>

#include "engine/core/error.h"
#include "engine/core/maths.h"

extern "C" {
#include <flite/cst_cg.h>
#include <flite/flite.h>
cst_voice* register_cmu_us_rms(const char*);
cst_voice* register_cmu_us_slt(const char*);
}

namespace game::make {
namespace {

std::mutex flite;  // needed since Flite keeps its voices and its dictionary in globals

cst_voice& FindVoice(const std::string& name) {
    static const int started = flite_init();
    (void)started;
    if (name == "rms") return *register_cmu_us_rms(nullptr);
    if (name == "slt") return *register_cmu_us_slt(nullptr);
    throw engine::Error("There is no voice \"" + name + "\"");
}

// An excited speaker draws the last word out: "Huge aaair!"
constexpr const char* kDrawnOut = "gravelmaw_drawn_out";
cst_utterance* DrawOutLastWord(cst_utterance* said) {
    default_textanalysis(said);
    cst_item* last = relation_tail(utt_relation(said, "Token"));
    if (last) item_set_float(last, "local_duration_stretch", get_param_float(said->features, kDrawnOut, 1));
    return said;
}

struct Free {
    void operator()(cst_utterance* said) const { delete_utterance(said); }
    void operator()(cst_track* track) const { delete_track(track); }
    void operator()(cst_wave* wave) const { delete_wave(wave); }
};

// Flite's own settings for pitch do nothing to its better voices, so the melody is changed between its last two steps.
std::unique_ptr<cst_wave, Free> Sing(cst_utterance& said, float pitch, float melody) {
    cst_cg_db* voice = val_cg_db(feat_val(said.features, "cg_db"));
    const std::unique_ptr<cst_track, Free> frames(mlpg(val_track(feat_val(said.features, "param_track")), voice));
    for (int i = 0; i < frames->num_frames; i++) {
        float& hertz = frames->frames[i][0];  // 0: a sound without a tone, such as s
        if (hertz > 0) hertz = pitch * std::pow(hertz / voice->f0_mean, melody);
    }
    const cst_track* breath = val_track(feat_val(said.features, "str_track"));
    return std::unique_ptr<cst_wave, Free>(mlsa_resynthesis(frames.get(), breath, voice, nullptr, 0));
}

Samples AtOurRate(const cst_wave& wave) {
    Samples sound(std::size_t(int64_t(wave.num_samples) * kRate / wave.sample_rate));
    for (std::size_t i = 0; i < sound.size(); i++) {
        const float at = float(double(i) * wave.sample_rate / kRate);
        const int left = int(at), right = std::min(left + 1, wave.num_samples - 1);
        sound[i] = std::lerp(float(wave.samples[left]), float(wave.samples[right]), at - float(left)) / 32768;
    }
    return sound;
}

void CutSilence(Samples& sound) {
    constexpr float kSilence = 0.01f;
    const auto isHeard = [](float x) { return std::abs(x) > kSilence; };
    const int room = int(0.02f * kRate);
    const auto first = std::ranges::find_if(sound, isHeard);
    const auto last = std::find_if(sound.rbegin(), sound.rend(), isHeard).base();
    if (first >= last) return sound.clear();
    sound.erase(last + std::min<std::ptrdiff_t>(room, sound.end() - last), sound.end());
    sound.erase(sound.begin(), first - std::min<std::ptrdiff_t>(room, first - sound.begin()));
    Fade(sound, room / 2, room / 2);
}

}  // namespace

Samples Speak(const std::string& text, const Speaker& speaker, float excitement) {
    const float heat = speaker.temper * excitement;
    const bool shouts = text.ends_with('!');
    const std::lock_guard lock(flite);
    const std::unique_ptr<cst_utterance, Free> said(utt_init(new_utterance(), &FindVoice(speaker.voice)));
    utt_set_input_text(said.get(), text.c_str());
    feat_set_float(said->features, "duration_stretch", (1 - 0.06f * heat) / speaker.pace);
    feat_set_float(said->features, kDrawnOut, shouts ? 1 + 0.5f * heat : 1);
    feat_set(said->features, "textanalysis_func", uttfunc_val(&DrawOutLastWord));
    if (!utt_synth(said.get())) throw engine::Error("Flite can't say \"" + text + "\"");

    const float pitch = speaker.pitch * (1 + 0.4f * heat) * (shouts ? 1.08f : 1);
    Samples sound = AtOurRate(*Sing(*said, pitch, speaker.melody * (1 + 0.35f * heat)));
    CutSilence(sound);
    Level(sound, kAverage, kPeak);
    return sound;
}

Samples OverLoudspeakers(Samples voice) {
    constexpr struct {
        float seconds, loud;
        // The echoes come from stands 14 to 57 m away
    } kEchoes[] = {{0.083f, 0.16f}, {0.141f, 0.12f}, {0.237f, 0.08f}, {0.331f, 0.04f}};

    LowPass thin(220), thinner(220), dull(5200), duller(5200);
    for (float& x : voice) {
        x -= thin(x), x -= thinner(x);
        x = duller(dull(std::tanh(3.5f * x)));  // a horn driven a little too hard
    }
    Samples heard = voice;
    heard.resize(voice.size() + std::size_t(0.4f * kRate));
    LowPass far(1600);
    for (float& x : voice) x = far(x);
    for (const auto& [seconds, loud] : kEchoes)
        for (std::size_t i = 0, late = std::size_t(seconds * kRate); i < voice.size(); i++)
            heard[i + late] += loud * voice[i];
    return heard;
}

}  // namespace game::make
