#include "tests/game/month_pictures.h"

#include <fmt/format.h>

#include <fstream>
#include <regex>
#include <sstream>

#include "game/framework/cache/file_cache.h"
#include "tests/game/month_shared.h"

using namespace engine;

namespace game {

static Bytes Showing(const std::string& id) {
    const std::string text = "\xABKTX of " + id;
    const Span bytes = AsBytes(text);
    return {bytes.begin(), bytes.end()};
}
static Bytes Expected(const std::string& key) {
    const std::size_t begin = key.find('_') + 1;
    return Showing(key.substr(begin, key.rfind('.') - begin));
}
static CacheEntry FileOf(const std::string& key) { return FileCache::Get(CacheTier::Temporary, key); }

void MonthPictures::Paint(const std::string& key) { FileOf(key).WriteBytes(Expected(key)); }

std::optional<WebReply> MonthPictures::Answer(const WebRequest& request) {
    static const std::regex call("(.*)/(functions|classes|files)/([^/]*)(?:/([^?]*))?.*"),
        idIn("\"(?:eventId|id)\":\"([^\"]*)\"");
    static constexpr const char* kFile = "painted_";
    std::smatch parts, found;
    if (!std::regex_match(request.url, parts, call)) return {};
    const std::string name = parts[3], body(AsText(request.body).substr(0, 1000));
    if (name.starts_with(kFile)) return WebReply{.body = Showing(name.substr(std::strlen(kFile)))};
    const std::string id = name == "AITextureEvent"               ? parts[4].str()
                           : std::regex_search(body, found, idIn) ? found[1].str()
                                                                  : "";
    const std::string file = fmt::format("{}/files/{}{}", parts[1].str(), kFile, id);
    const auto says = [](const std::string& text) {
        const Span bytes = AsBytes(text);
        return WebReply{.body = Bytes(bytes.begin(), bytes.end())};
    };
    if (name == "AITextureEvent" && !id.empty())
        return says(
            fmt::format(R"({{"objectId":"{}","resultFile":{{"__type":"File","name":"{}","url":"{}"}}}})", id, id, file));
    if (name == "AI_EnsureLiveryGpu" || name == "AI_EnsureGenericGpu")
        return says(R"({"result":{"gpuUrl":")" + file + "\"}}");
    if (name == "AI_BringPicture") return says(R"({"result":{"objectId":")" + id + "\"}}");
    if (name == "AI_LackingTextures") return says(R"({"result":{"lacking":[]}})");
    return {};
}

void MonthPictures::PassWeeks(const Path& machine) {
    constexpr const char* kDay = "int \"FileCache.GameDay\" ";
    std::filesystem::remove_all(machine / "cache" / "Cache");
    std::ifstream before(machine / "preferences");
    std::ostringstream after;
    for (std::string line; std::getline(before, line);)
        after << (line.starts_with(kDay) ? fmt::format("{}{}", kDay, std::stoi(line.substr(std::strlen(kDay))) + 40) : line)
              << '\n';
    before.close();
    std::ofstream(machine / "preferences") << after.str();
}

void MonthPictures::Check(const std::set<std::string>& keys, bool hasLine) {
    constexpr int kPatience = 100 * 60;  // frames. If the line was cut meanwhile, the game tries again after a minute
    for (const std::string& key : keys) {
        for (int frame = 0; hasLine && !FileOf(key).Exists() && frame < kPatience; frame++) PassFrame();
        if (!hasLine && !here_.contains(key)) continue;
        here_.insert(key);
        const auto picture = FileOf(key).ReadBytes();
        Need(picture.has_value(), key + " is here");
        Need(*picture == Expected(key), key + " shows what it did");
    }
}

}  // namespace game
