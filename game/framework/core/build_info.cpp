#include "game/framework/core/build_info.h"

#include "engine/assets/files.h"
#include "game/framework/io/json.h"

using namespace engine;

namespace game {

// Reads the file that cmake/build_info.cmake writes after each link.
static BuildInfo Read() {
    try {
        const Path program = std::filesystem::read_symlink("/proc/self/exe");
        const std::optional<Bytes> text = Files::Read(program.parent_path() / "SnagwireBuildInfo.json");
        if (!text) return {};
        const Json::Map info = Json::ParseObject(AsText(*text));
        return {info.GetString("buildHash"), info.GetString("builtAt")};
    } catch (const std::exception&) {
        return {};
    }
}

const BuildInfo& BuildInfo::Get() {
    static const BuildInfo info = Read();
    return info;
}

}  // namespace game
