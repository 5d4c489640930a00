#include "game/scripting/assistant/assistant.h"

namespace game {
namespace {

engine::Task<AiResult> Given(engine::Promise<AiResult> answer) { co_return co_await answer; }

}  // namespace

AiAssistant::AiAssistant(Setup) {}

engine::Task<AiResult> AiAssistant::RunAsync(AiRequest, Progress, engine::Cancel) const {
    const engine::Promise<AiResult> answer;
    answer.TrySet(AiResult::Failure(503, "ai_unavailable", "AI help isn't available in this game."));
    return Given(answer);
}

Json::Map AiAssistant::Handle(const Json::Map&, const IIdeAssistant::Progress&, const engine::Cancel&) {
    return {{"ok", false}, {"error", "ai_unavailable"}, {"message", "AI help isn't available in this game."}};
}

}  // namespace game
