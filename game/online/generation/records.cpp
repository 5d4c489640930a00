#include "game/online/generation/records.h"

#include "engine/core/lifecycle.h"

using namespace engine;

namespace game {

std::string GenerationRecord::TextOf(std::string_view field) const { return (*this)[field].Text(); }
Parse::File GenerationRecord::FileOf(std::string_view field) const {
    return (*this)[field].To<Parse::File>().value_or(Parse::File());
}

std::vector<std::string> GenerationRecord::TextsOf(std::string_view field) const {
    std::vector<std::string> texts;
    for (const Parse::Data& text : (*this)[field].List()) texts.push_back(text.Text());
    return texts;
}

std::string UnwrapType(const std::string& prompt) {
    for (const std::string_view type : {"text:", "a design:", "a character:"}) {
        const std::string wrapper = "Render this as " + std::string(type);
        if (!prompt.starts_with(wrapper)) continue;
        const std::size_t blank = prompt.size() > wrapper.size() && prompt[wrapper.size()] == ' ';
        return prompt.substr(wrapper.size() + blank);
    }
    return prompt;
}

static const StartupHook registerRecords{Startup::AfterFirstScene, [] {
                                             Parse::Register<ZOZizizaEvent>("ZOZizizaEvent");
                                             Parse::Register<AIGenericEvent>("AIGenericEvent");
                                             Parse::Register<AITextureEvent>("AITextureEvent");
                                         }};

}  // namespace game
