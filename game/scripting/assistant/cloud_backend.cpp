#include "game/scripting/assistant/cloud_backend.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace game {
namespace {

constexpr const char* kNotLoggedIn = "NOT_LOGGED_IN";

// Waits for an answer from another thread, a cancel or the end of the time, whichever comes first.
class Answer {
public:
    bool End(const Json& result, std::exception_ptr failure) {  // false: the wait has ended already
        const std::scoped_lock hold(lock_);
        if (std::exchange(there_, true)) return false;
        result_ = result, failure_ = std::move(failure);
        changed_.notify_all();
        return true;
    }
    Json Get() {
        std::unique_lock hold(lock_);
        changed_.wait(hold, [this] { return there_; });
        if (failure_) std::rethrow_exception(failure_);
        return std::move(result_);
    }
    void Wait(double seconds) {
        std::unique_lock hold(lock_);
        changed_.wait_for(hold, std::chrono::duration<double>(seconds), [this] { return there_; });
    }

private:
    std::mutex lock_;
    std::condition_variable changed_;
    bool there_ = false;
    Json result_;
    std::exception_ptr failure_;
};

void Sleep(double seconds, const engine::Cancel& cancel) {
    Answer never;
    const engine::OnCancel wake(cancel, [&] { never.End({}, {}); });
    never.Wait(seconds);
    if (cancel.Requested()) throw engine::Cancelled();
}

std::string TurnErrorOf(std::string_view code) {
    if (code == "JOB_EXPIRED") return "job_expired";
    if (code == "TURNS_EXHAUSTED") return "turns_exhausted";
    if (code == "BUDGET") return "budget";
    if (code == "UNAVAILABLE") return "busy";
    return "failed";
}

AiTurnResult Failed(std::string error) { return {.error = std::move(error)}; }

void FinishBy(const CloudAiBackend::Call& call, const std::string& jobId, bool ok, const std::string& reason) {
    call("ScriptAI_Finish", {{"jobId", jobId}, {"ok", ok}, {"reason", reason}}, {}, [](const Json&, std::exception_ptr) {});
}

}  // namespace

std::string CloudAiBackend::CodeIn(std::string_view message) {
    const auto isCapital = [](char c) { return c >= 'A' && c <= 'Z'; };
    for (std::size_t at = message.find('['); at != message.npos; at = message.find('[', at + 1)) {
        const std::string_view rest = message.substr(at + 1);
        const std::string_view code = rest.substr(0, rest.find(']'));
        if (code.size() < rest.size() && !code.empty() && isCapital(code[0]) &&
            std::ranges::all_of(code, [&](char c) { return isCapital(c) || (c >= '0' && c <= '9') || c == '_'; }))
            return std::string(code);
    }
    return "";
}

CloudAiBackend::Reply CloudAiBackend::Try(const std::string& function, const Json::Map& parameters,
                                          const engine::Cancel& cancel, const Unwanted& unwanted) const {
    Reply answer;
    try {
        const auto coming = std::make_shared<Answer>();
        const engine::OnCancel stop(cancel, [&] { coming->End({}, std::make_exception_ptr(engine::Cancelled())); });
        call_(function, parameters, unwanted ? engine::Cancel() : cancel,
              [coming, unwanted](const Json& result, std::exception_ptr failure) {
                  if (!coming->End(result, std::move(failure)) && unwanted && result.AsMap()) unwanted(*result.AsMap());
              });
        const Json result = coming->Get();
        if (result.AsMap()) answer.result = *result.AsMap();
    } catch (const AiCloudException& error) {
        answer = {.failed = true, .reached = error.failure != AiCloudFailure::Transport, .message = error.what()};
        answer.code = error.failure == AiCloudFailure::NotLoggedIn ? kNotLoggedIn : CodeIn(error.what());
    } catch (const std::exception& error) {
        answer = {.failed = true, .reached = false, .message = error.what()};
    }
    if (!cancel.Requested()) return answer;
    if (unwanted) unwanted(answer.result);
    throw engine::Cancelled();
}

AiJobStart CloudAiBackend::Start(const AiJobRequest& request, const engine::Cancel& cancel) {
    Json::Map parameters{{"op", request.op}, {"ui", request.ui}};
    if (!request.kind.empty()) parameters.Set("kind", request.kind);
    // Ends a job that nobody waits for: it would stay open for minutes, and a player may have only a few.
    const auto end = [call = call_](const Json::Map& started) {
        const std::string id = started.GetString("jobId");
        if (!id.empty()) FinishBy(call, id, false, "ai_cancelled");
    };
    const Reply answer = Try("ScriptAI_Start", parameters, cancel, end);
    if (!answer.reached) throw engine::Error(answer.message.empty() ? "ScriptAI_Start failed" : answer.message);
    if (answer.code == kNotLoggedIn) return {.error = "not_logged_in"};
    if (answer.code == "NO_MODEL") return {.error = "no_model"};
    const std::string id = answer.result.GetString("jobId");
    return id.empty() ? AiJobStart{.error = "unavailable"} : AiJobStart{.jobId = id};
}

AiTurnResult CloudAiBackend::Turn(const std::string& jobId, const std::string& requestJson, const engine::Cancel& cancel) {
    const Reply begun = Try("ScriptAI_Turn", {{"jobId", jobId}, {"request", Json::Parse(requestJson)}}, cancel);
    const std::string turnId = begun.result.GetString("turnId");
    if (begun.failed || turnId.empty()) return Failed(TurnErrorOf(begun.reached ? begun.code : ""));
    for (;;) {  // until the caller's time is up
        Sleep(pollSeconds_, cancel);
        const Reply answer = Try("ScriptAI_TurnResult", {{"turnId", turnId}}, cancel);
        if (answer.failed && answer.reached) return Failed("failed");
        if (!answer.result.GetBool("done")) continue;
        const Json& response = answer.result["response"];
        if (answer.result.GetBool("ok") && !response.IsNull()) return {.responseJson = response.Serialize()};
        const std::string error = answer.result.GetString("error");
        return Failed(error == "busy" || error == "provider" ? error : "failed");
    }
}

void CloudAiBackend::Finish(const std::string& jobId, bool ok, const std::string& reason) {
    FinishBy(call_, jobId, ok, reason);
}

}  // namespace game
