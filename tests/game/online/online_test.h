#pragma once

#include <chrono>
#include <thread>

#include "engine/ui/canvas/canvas.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/backend/cloud_functions.h"
#include "game/online/backend/panels/account_panels.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"
#include "tests/game/online/cloud_stand_in.h"

namespace game {

class OnlineTest : public engine::EngineTest {
protected:
    using Texts = std::vector<std::string>;

    OnlineTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {}

    template <class T> T Await(engine::Task<T> task) {
        std::optional<T> result;
        const engine::Task<> keeping = Keep(std::move(task), &result);
        RunUntil([&] { return keeping.Done(); });
        return std::move(result).value();
    }
    void RunUntil(const std::function<bool()>& isSo) {
        for (int frame = 0; !isSo(); frame++) {
            if (frame > 100 * 60) throw engine::Error("It never comes");
            Frame();
            BetweenFrames();
        }
    }
    virtual void BetweenFrames() { std::this_thread::sleep_for(frameSleep_); }
    static int CodeOf(const Response<>& answer) {  // 0: the error doesn't come from the backend
        const BackendFault* fault = ParseUtil::FindParseException(answer.Exception());
        return fault ? fault->Code() : 0;
    }

    // The texts of all open popups. Presses the named button in each.
    static Texts Popups(const char* button = "dismiss") {
        Run(0.1);
        Texts all;
        for (PopupDialog* popup : engine::Find::All<PopupDialog>()) {
            if (!popup->IsWired() || popup->IsClosing()) continue;
            all.push_back(popup->Root()->Find<doc::Label>("message")->Get());
            popup->Press(button);
        }
        Run(0.3);
        return all;
    }
    static ParseLoginPanel* LoginPanel() {
        const auto all = engine::Find::All<ParseLoginPanel>();
        return all.empty() ? nullptr : all[0];
    }

    std::chrono::milliseconds frameSleep_{0};  // real time for each frame, for tests with real servers
    engine::Logged logged_;

private:
    template <class T> static engine::Task<> Keep(engine::Task<T> task, std::optional<T>* result) {
        result->emplace(co_await std::move(task));
    }
};

// Uses a stand-in for the server. It gives the prepared answers in their order, and then always `otherwise_`.
class ScriptedBackendTest : public OnlineTest {
protected:
    static engine::WebReply Says(std::string_view body, int status = 200) {
        const engine::Span bytes = engine::AsBytes(body);
        using enum engine::WebEnd;
        return {.end = status == 0     ? NoAnswer
                       : status == 200 ? Ok
                                       : ErrorStatus,
                .status = status,
                .body = {bytes.begin(), bytes.end()}};
    }
    static engine::WebReply Refuses(int code) { return Says(R"({"error":"No.","code":)" + std::to_string(code) + "}", 400); }

    ScriptedBackendTest() { ConnectTo("https://backend.test/parse"); }
    void LogIn(const std::string& id, const std::string& fields = "") {
        replies_ = {Says(R"({"result":"token-)" + id + "\"}"),
                    Says(R"({"objectId":")" + id + R"(","username":")" + id + "\"" + fields + "}")};
        user_ = replies_.back();
        ASSERT_TRUE(Await(ParseAccountAPI::LogInAsync(id, "hunter2", false)).Value());
        Run(0.2);  // after a login, other parts of the game also send requests
        user_.reset();
        requests_.clear();
    }

    std::vector<engine::WebReply> replies_;
    engine::WebReply otherwise_ = Says(R"({"result":7})");
    std::vector<engine::WebRequest> requests_;

private:
    std::optional<engine::WebReply> user_;  // the answer to the request for the account's record after a login
    engine::Subscription answering_ = engine::Web::Answer([this](const engine::WebRequest& request) {
        requests_.push_back(request);
        if (replies_.empty()) return user_ && request.url.contains("/users/") ? *user_ : otherwise_;
        const engine::WebReply next = replies_.front();
        replies_.erase(replies_.begin());
        return next;
    });
};

}  // namespace game
