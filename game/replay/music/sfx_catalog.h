#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace engine {
template <class T> class Type;
}

// The sound effects that a replay may use: content/Replay/ReplaySfx.json.
namespace game::ReplaySfxCatalog {

struct Sound {
    std::string id, category, nameKey, address;
    float length = 0;               // seconds
    std::vector<std::string> tags;  // the moments for which the director may take it

    bool HasTag(std::string_view) const;
    bool IsVoice() const { return category == "Commentator"; }
    static void Describe(engine::Type<Sound>&);
};

inline constexpr std::string_view Categories[] = {"Crowd", "Commentator", "Funny", "Hype"};

std::span<const Sound> Sounds();
const Sound* Find(std::string_view id);              // nullptr: there is none
std::string CategoryKey(std::string_view category);  // the key of the category's label

}  // namespace game::ReplaySfxCatalog
