#pragma once

#include <memory>
#include <string>

#include "game/framework/io/json.h"
#include "game/qa/remote/remote_route.h"
#include "tests/engine_test.h"

namespace game {

// A testers' version of the game, with requests like those of the testers' programs.
class RemoteTest : public engine::EngineTest {
protected:
    RemoteTest() : EngineTest({.content = {"content"}, .pictures = false, .development = true, .firstScene = false}) {}

    std::string AskForText(std::string method, std::string target, std::string body = "") {
        const auto answer = std::make_shared<std::string>();
        const engine::Task<> asking = Fill(answer, {std::move(method), target, std::move(body)});
        while (!asking.Done()) Frame();
        return *answer;
    }
    Json Ask(std::string method, std::string target, std::string body = "") {
        return Json::Parse(AskForText(std::move(method), std::move(target), std::move(body)));
    }
    std::string Id(const engine::Object& object) { return std::to_string(object.InstanceId()); }

private:
    static engine::Task<> Fill(std::shared_ptr<std::string> answer, RemoteRequest request) {
        *answer = (co_await RemoteRoute::Ask(std::move(request))).body;
    }
};

}  // namespace game
