#include <algorithm>
#include <fstream>
#include <iomanip>
#include <regex>
#include <set>
#include <sstream>

#include "engine/assets/assets.h"
#include "engine/audio/clip.h"
#include "engine/render/shader.h"
#include "engine/render/texture.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/record.h"
#include "engine/ui/doc/element.h"
#include "engine/ui/doc/markup.h"
#include "tests/engine_test.h"

namespace engine {
namespace {

using Names = std::set<std::string>;

// Expands a pattern with braces into all its names, the innermost braces first.
void Expand(const std::string& pattern, Names& into) {
    static const std::regex braces(R"(\{([^{}]*)\})"), range(R"((\d+)\.\.(\d+))");
    std::smatch found, ends;
    if (!std::regex_search(pattern, found, braces)) return void(into.insert(pattern));
    const auto with = [&](const std::string& choice) { Expand(found.prefix().str() + choice + found.suffix().str(), into); };
    if (const std::string inside = found[1]; std::regex_match(inside, ends, range)) {
        for (int n = std::stoi(ends[1]); n <= std::stoi(ends[2]); n++) with(std::to_string(n));
    } else {
        std::istringstream choices(inside);
        for (std::string choice; std::getline(choices, choice, ',');) with(choice);
    }
}

void Gather(const SceneObject& top, Names& into) {
    for (const Component* component : top.GetAll<Component>(Where::Below, Inactive::Include))
        into.insert({component->Name(), "+" + std::string(RecordOf(*component).ShortName())});
}

class ExpectedContent : public EngineTest {
protected:
    ExpectedContent() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    // The names inside an asset. Empty: there is no such asset.
    static std::optional<Names> HeldBy(const std::string& kind, const std::string& path) {
        Names held;
        if (kind == "scene") {
            for (const Task<Scene> load = Scenes::Load(path, LoadMode::Replace); !load.Done();) Frame();
            if (!Scenes::Find(path).IsLoaded()) return std::nullopt;
            for (const SceneObject* root : Scenes::Find(path).Roots()) Gather(*root, held);
        } else if (const auto* object = kind == "template" ? Assets::Load<SceneObject>(path) : nullptr) {
            Gather(*object, held);
        } else if (const auto* markup = kind == "document" ? Assets::Load<ui::doc::Markup>(path) : nullptr) {
            for (const auto& element : markup->Clone()->FindAll()) held.insert(element->Name());
        } else if (const auto* shader = kind == "shader" ? Assets::Load<Shader>(path) : nullptr) {
            for (const PropertyInfo& info : shader->Properties()) held.emplace(info.property.Name());
        } else if (!(kind == "picture" && Assets::Load<Texture>(path)) &&
                   !(kind == "sound" && Assets::Load<AudioClip>(path)) && !(kind == "asset" && Assets::Load<Object>(path))) {
            return std::nullopt;
        }
        return held;
    }
};

TEST_F(ExpectedContent, IsThereWithAllItsParts) {
    std::ifstream list("content/expected");
    ASSERT_TRUE(list);
    for (std::string line, kind, word; std::getline(list, line);) {
        std::istringstream words(line);
        if (!(words >> kind >> std::quoted(word)) || kind == "//") continue;
        Names paths, wanted;
        Expand(word, paths);
        while (words >> std::quoted(word)) Expand(word, wanted);
        for (const std::string& path : paths) {
            const std::optional<Names> held = HeldBy(kind, path);
            if (!held) ADD_FAILURE() << "There is no " << kind << " " << path;
            for (const std::string& name : held ? wanted : Names())
                if (!held->contains(name)) ADD_FAILURE() << "There is no " << name << " in " << path;
        }
    }
}

}  // namespace
}  // namespace engine
