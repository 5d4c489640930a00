// For tours in which players describe scripts.
//     assistant writes FlipDuel      prepared answers in place of a language model: two questions, then that folder of
//                                    tests/tours/scripts, then other settings, as often as it is asked
//     assistant is away              it can't be reached
#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/core/tour.h"
#include "game/modes/editor/describe/describe_host.h"

using namespace engine;

namespace game {
namespace {

AiQuestion Asked(const AiRequest& request, const char* id, std::pair<const char*, NameList> english,
                 std::pair<const char*, NameList> arabic) {
    const auto& [text, choices] = request.language == "ar" ? arabic : english;
    return {.id = id, .text = text, .choices = choices, .recommended = 0};
}

AiResult AnswerTo(const AiRequest& request, const std::string& folder) {
    AiResult result{.ok = true, .op = request.op, .kind = request.kind};
    if (request.op == "clarify") {
        result.questions = {
            Asked(request, "length", {"How many combos win?", {"The first three", "As many as possible in two minutes"}},
                  {"كم حركة متتالية تكفي للفوز؟", {"أول ثلاث حركات", "أكبر عدد خلال دقيقتين"}}),
            Asked(request, "rivals", {"Who drives along?", {"Three computers", "Nobody"}},
                  {"من يقود معك؟", {"ثلاث شاحنات آلية", "لا أحد"}})};
        result.final = true;
    } else if (request.op == "create") {
        result.summary = request.language == "ar" ? "" : "Land three combos before the others do. A panel counts yours.";
        for (const auto& file : std::filesystem::directory_iterator("tests/tours/scripts/" + folder)) {
            std::ostringstream text;
            text << std::ifstream(file.path()).rdbuf();
            const std::string name = file.path().filename().string();
            const std::string script = "Level/Modes/" + folder;
            result.edits.push_back(
                {.path = name == "mode.txt" ? script + ".cs" : script + "/" + name, .code = text.str(), .compiles = true});
        }
    } else if (request.op == "adjust") result.set = Json::Map{{"Goal", 5}, {"Boosts", false}};
    else return AiResult::Failure(0, "ai_refused", "");
    return result;
}

Task<> Write(std::vector<std::string> words) {
    if (words.size() != 1) throw ArgumentError("Say a folder of tests/tours/scripts");
    KrbAiDescribe::assistant = [folder = words[0]](AiRequest request, IAiDescribeHost::Progress progress,
                                                   engine::Cancel cancel) {
        return [](AiRequest request, IAiDescribeHost::Progress progress, engine::Cancel cancel,
                  std::string folder) static -> Task<AiResult> {
            for (const char* stage : {"thinking", "compiling", "proposed"}) {
                progress({stage, ""});
                co_await RealSeconds(0.4, cancel);
            }
            co_return AnswerTo(request, folder);
        }(std::move(request), std::move(progress), std::move(cancel), folder);
    };
    co_return;
}

Task<> BeAway(std::vector<std::string>) {
    KrbAiDescribe::assistant = [](AiRequest, IAiDescribeHost::Progress, engine::Cancel) {
        return []() static -> Task<AiResult> { co_return AiResult::Failure(0, "offline", ""); }();
    };
    co_return;
}

const TourStep write{"assistant writes", &Write}, away{"assistant is away", &BeAway};

}  // namespace
}  // namespace game
