#pragma once

#include "engine/net/parse/client.h"
#include "engine/net/parse/record_maker.h"
#include "game/online/backend/account.h"
#include "game/online/backend/connection.h"
#include "game/online/backend/ownership.h"
#include "game/online/backend/parse_cfg.h"

namespace game {

inline void ConnectTo(const std::string& url, const std::string& id = "app", const std::string& key = "client-key") {
    ParseCfg::SetRuntimeOverrideUrl(url);
    ParseCfg::SetRuntimeOverrideID(id);
    ParseCfg::SetRuntimeOverrideKey(key);
    ParseUtil::InitializeParse().Forget();
}

// For tests of code that only calls cloud functions: one function of the test answers all calls while this engine runs.
class CloudStandIn final : public engine::Parse::Runner {
public:
    using Map = engine::Parse::Map;
    using Function = std::function<engine::Task<Response<Map>>(std::string name, Map parameters)>;

    explicit CloudStandIn(Function function) : function_(std::move(function)) {}

    static void Install(Function function) {
        engine::Parse::SetRunner(std::make_shared<CloudStandIn>(std::move(function)));
        ConnectTo("https://backend.test");
    }
    static void SignIn(std::string id) {
        Ownership::SetPlayer(id);
        engine::Parse::Client::Become(std::move(id), engine::Parse::Remember::No).Forget();
    }

private:
    engine::Task<engine::Parse::Answer> Run(engine::Parse::Command command, engine::Parse::RunOptions,
                                            engine::Cancel) override {
        if (command.path == "users/me") co_return engine::Parse::Answer{200, Map{{"objectId", command.session}}};
        if (command.path.starts_with("files/"))
            co_return engine::Parse::Answer{201, Map{{"name", "stored"}, {"url", "https://files.test/stored"}}};
        const Response<Map> answer = co_await function_(command.path.substr(command.path.find('/') + 1), *command.data);
        if (answer.Exception()) std::rethrow_exception(answer.Exception());
        if (!answer.Success()) throw engine::Parse::Fault(100, "Failed to connect to server");
        co_return engine::Parse::Answer{200, Map{{"result", engine::Parse::WithRecords(answer.Value())}}};
    }

    Function function_;
};

}  // namespace game
