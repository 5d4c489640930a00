#include "game/screens/scripts/cloud_call.h"

#include "engine/core/threads.h"
#include "engine/net/parse/json.h"
#include "game/online/backend/account.h"
#include "game/online/backend/cloud_functions.h"

namespace game {
namespace {

namespace Parse = engine::Parse;

constexpr double kSeconds = 30;

AiCloudFailure KindOf(const std::exception_ptr& failure) {
    const BackendFault* const fault = ParseUtil::FindParseException(failure);
    if (!fault) return AiCloudFailure::Transport;
    switch (fault->Code()) {
        case Parse::Code::InternalServerError:
        case Parse::Code::ConnectionFailed:
        case Parse::Code::Timeout:
        case Parse::Code::OtherCause: return AiCloudFailure::Transport;
        case Parse::Code::InvalidSessionToken: return AiCloudFailure::NotLoggedIn;
        default: return AiCloudFailure::Refused;
    }
}

Json ToJson(const Parse::Data& value) {
    engine::Bytes text;
    Parse::WriteJson(text, {{"value", value}});
    return Json::ParseObject(engine::AsText(text))["value"];
}

engine::Task<Json> Ask(std::string function, Json::Map parameters, engine::Cancel cancel) {
    co_await ParseUtil::InitializeParse();
    if (!ParseUtil::IsInitialized()) throw AiCloudException(AiCloudFailure::Refused, "[UNAVAILABLE] There is no backend.");
    if (!ParseAccountAPI::User()) throw AiCloudException(AiCloudFailure::NotLoggedIn, function + ": not logged in");
    const Response<Parse::Data> answer = co_await ParseUtil::CallWithin<Parse::Data>(
        kSeconds, function, Parse::ReadJson(Json(parameters).Serialize()).value.Map(), cancel,
        CloudFuncOptions::ExpectScriptErrors);
    if (!answer.Success()) throw AiCloudException(KindOf(answer.Exception()), ParseUtil::WhyFailed(answer.Typeless()));
    co_return ToJson(answer.Value());
}

engine::Task<> AskAndTell(std::string function, Json::Map parameters, engine::Cancel cancel, CloudAiBackend::Done done) {
    try {
        done(co_await Ask(std::move(function), std::move(parameters), std::move(cancel)), {});
    } catch (...) {
        done({}, std::current_exception());
    }
}

}  // namespace

void CallCloudForAssistant(std::string function, Json::Map parameters, engine::Cancel cancel, CloudAiBackend::Done done) {
    engine::Main::Post([=, function = std::move(function)] { AskAndTell(function, parameters, cancel, done).Forget(); });
}

}  // namespace game
