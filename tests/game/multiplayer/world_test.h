#pragma once

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "engine/core/error.h"
#include "engine/types/codec.h"
#include "game/multiplayer/worlds/host_store.h"
#include "game/online/backend/registration.h"
#include "game/online/worlds/build_world_client.h"
#include "tests/engine/net/parse/backend_process.h"
#include "tests/game/online/online_test.h"

namespace game {

// A world on a backend of its own, and an account that owns it.
class WorldTest : public OnlineTest {
protected:
    // The script is for BackendProcess. Nothing: there is no backend, and the test brings something that stands in for it
    explicit WorldTest(std::optional<std::string> script = "") {
        if (script) backend_.emplace(*std::move(script));
    }

    void SetUp() override {
        if (!backend_) return;
        frameSleep_ = std::chrono::milliseconds(2);
        ConnectTo(backend_->server.url, backend_->server.id, backend_->server.key);
        ASSERT_TRUE(Await(ParseAccountAPI::RegisterNewUserAsync("anna@example.org", "Anna", "hunter2", false)).Success());
        world_ = Await(BuildWorldClient::CreateAsync("Mudland", "EMPTY")).Value().objectId;
        ASSERT_FALSE(world_.empty());
    }

    using World = std::map<TreeId, std::string>;  // everything in the world, as bytes
    static World Seen(const WorldRecord& record) {
        World seen;
        for (const auto& [id, tree] : record.Trees())
            if (tree.objects) seen[id] = std::string(engine::AsText(engine::ToBinary(*tree.objects)));
        return seen;
    }
    // Names the things that differ, since their bytes would fill pages.
    static testing::AssertionResult IsSame(const World& seen, const World& expected) {
        std::vector<std::string> differing;
        for (const auto& [id, bytes] : expected)
            if (const auto found = seen.find(id); found == seen.end()) differing.push_back(fmt::format("{} is missing", id));
            else if (found->second != bytes) differing.push_back(fmt::format("{} is another", id));
        for (const auto& [id, bytes] : seen)
            if (!expected.contains(id)) differing.push_back(fmt::format("{} is too much", id));
        if (differing.empty()) return testing::AssertionSuccess();
        const std::size_t count = differing.size();
        differing.resize(std::min<std::size_t>(count, 5));
        return testing::AssertionFailure() << fmt::format("{} of {} things differ: {}{}", count, expected.size(),
                                                          fmt::join(differing, ", "), count > 5 ? " ..." : "");
    }
    std::shared_ptr<BuildHostStore> Join() {
        auto store = std::make_shared<BuildHostStore>(world_);
        store->record.Begin(level_);
        constexpr int kPatience = 100;  // tries, since tests lose calls
        for (int i = 0; Await(store->Load()) != BuildHostStore::Outcome::Loaded; i++)
            if (i == kPatience) throw engine::Error("The world can't be loaded");
        return store;
    }

    std::optional<engine::Parse::BackendProcess> backend_;
    std::string world_;
    WorldTrees level_;  // that the world was made from
};

}  // namespace game
