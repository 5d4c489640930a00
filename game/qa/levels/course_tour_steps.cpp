// The courses of the backend's own league, without a backend.
//     play course 3         the third
//     pack courses FOLDER   writes all as the backend takes them: see server/backend/courses
//     photograph course 3 FILE    for its card; it must be the one that is played
//     play template 2 FLOORISLAVA, photograph template 2 FILE    the same for the templates with which levels are begun
#include <fmt/format.h>

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/assets/files.h"
#include "engine/assets/zip.h"
#include "engine/core/tour.h"
#include "engine/types/codec.h"
#include "game/levels/files/level_template.h"
#include "game/levels/files/local_levels.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/online/backend/files.h"
#include "game/qa/levels/photographs.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {
namespace {

Task<> Play(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say the number of a course");
    const LevelPtr course = LocalLevels::Courses().at(std::stoul(words[0]) - 1);
    co_await GameModeMachine::Instance()->ChangeModeAsync(std::make_shared<GameModeCommunityPlay>(course, "FLOORISLAVA"));
}

bool Holds(const Path& archive, const Bytes& level) {
    std::optional<Bytes> known = Files::Read(archive);
    if (!known) return false;
    ZipReader reader(std::move(*known));
    return reader.Next() && reader.ReadAll() == level;
}

Task<> Pack(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say a folder");
    std::string list;
    for (int number = 1; const LevelPtr& course : LocalLevels::Courses()) {
        Bytes level = (co_await FetchLevelBytes(course, true)).Value();
        const std::string file = fmt::format("{:02}", number++);
        list += fmt::format("{} | {} | {}\n", file, course->Name(), course->Description());
        // Packed again, the same level would differ by its date, and backends would take it for another course.
        const Path archive = Files::In(Path(words[0]), file + ".level");
        if (!Holds(archive, level)) Files::Replace(archive, ParseUtil::CompressData(std::move(level), "levelData.bytes"));
    }
    Files::Replace(Path(words[0]) / "list.txt", AsBytes(list));
}

Task<> PlayTemplate(std::vector<std::string> words) {
    if (words.size() != 2) throw ArgumentError("Say the number of a template, and a mode");
    const LevelPtr source = LocalLevels::Templates().at(std::stoul(words[0]) - 1);
    co_await GameModeMachine::Instance()->ChangeModeAsync(std::make_shared<GameModeCommunityPlay>(source, words[1]));
}

Task<> Photograph(std::vector<std::string> words, const char* folder) {
    if (words.size() != 2) throw ArgumentError("Say a number, and a file");
    auto levels = Assets::LoadAll<LevelTemplate>(folder);
    std::ranges::sort(levels, {}, &LevelTemplate::order);
    const LevelTemplate& level = *levels[std::stoi(words[0]) - 1];
    co_await PhotographFrom(level.seenFrom, level.seenAt, 60, words[1]);
}
Task<> PhotographCourse(std::vector<std::string> words) { co_await Photograph(words, "RuntimeEditor/Courses"); }
Task<> PhotographTemplate(std::vector<std::string> words) { co_await Photograph(words, "RuntimeEditor/Templates"); }

const TourStep play{"play course", &Play}, pack{"pack courses", &Pack}, photograph{"photograph course", &PhotographCourse},
    playTemplate{"play template", &PlayTemplate}, photographTemplate{"photograph template", &PhotographTemplate};

}  // namespace
}  // namespace game
