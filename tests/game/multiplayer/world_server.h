#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/core/date_time.h"
#include "engine/core/wait.h"
#include "engine/net/base64.h"
#include "engine/net/parse/command.h"
#include "engine/net/web.h"
#include "tests/game/online/cloud_stand_in.h"

namespace game {

// A server that keeps one world in memory, and takes no time of its own, so a test can play a day of building in minutes. It
// follows server/backend/cloud/world_states.js, as far as games build and save.
class WorldServer final : public engine::Parse::Runner {
public:
    using Data = engine::Parse::Data;
    using Map = engine::Parse::Map;
    enum class Fate { Answered, Refused, Lost, AnswerLost };  // what becomes of a call

    // `fate` is asked about each call, and `delay` for the seconds that it takes.
    WorldServer(std::function<Fate(const std::string& call)> fate, std::function<double()> delay)
        : fate_(std::move(fate)), delay_(std::move(delay)) {}

    static constexpr const char* kUrl = "https://worlds.test";

private:
    struct State {
        int revision = 0;
        int whole = -1, added = -1;  // in files_
        std::size_t bytes = 0;       // so much of the second counts

        bool IsStored() const { return whole >= 0 || added >= 0; }
    };
    struct Plot : State {
        bool isDeleted = false;
        int most = 200;
        std::string user = {};
    };
    struct Checkpoint {
        engine::DateTime time;
        State frame;
        std::map<std::string, Plot> plots;
    };

    engine::Task<engine::Parse::Answer> Run(engine::Parse::Command command, engine::Parse::RunOptions,
                                            engine::Cancel) override {
        const std::string call = command.path.substr(command.path.find('/') + 1);
        co_await engine::RealSeconds(delay_());
        const Fate fate = fate_(call);
        if (fate == Fate::Lost) throw engine::Parse::Fault(100, "Failed to connect to server");
        if (fate == Fate::Refused) throw engine::Parse::Fault(155, "That was all for today.");
        Data answer = Answer(call, *command.data);
        if (fate == Fate::AnswerLost) throw engine::Parse::Fault(100, "Failed to connect to server");
        co_return engine::Parse::Answer{200, Map{{"result", std::move(answer)}}};
    }

    Data Answer(const std::string& call, const Map& asked) {
        if (call == "buildworld_loadState_v2") return Described(frame_);
        if (call == "buildworld_saveState_v2" || call == "buildworld_addState") {
            if (asked["revision"].Int() != frame_.revision + 1) return Map{{"ok", false}, {"revision", frame_.revision}};
            KeepCheckpoint(false);
            return Store(frame_, asked, call == "buildworld_addState");
        }
        if (call == "buildworld_history") return History();
        if (call == "buildworld_loadCheckpoint") return Then(asked["checkpointId"].Text());
        if (call == "buildplot_load_v2") return Described(plots_);
        if (call.starts_with("buildplot_")) return AnswerAbout(asked["plotId"].Text(), call, asked);
        throw engine::Parse::Fault(141, "There is no function " + call);
    }

    Data AnswerAbout(const std::string& id, const std::string& call, const Map& asked) {
        if (call == "buildplot_define_v2") {
            Plot& plot = plots_[id];
            plot.isDeleted = false, plot.user = asked["assignedUserObjectId"].Text();
            plot.most = asked["maxObjects"].Int(plot.most);
            return {};
        }
        const auto found = plots_.find(id);
        const bool isThere = found != plots_.end() && (!found->second.isDeleted || call == "buildplot_recover_v2");
        if (!isThere) throw engine::Parse::Fault(101, "There is no such plot.");
        Plot& plot = found->second;
        if (call == "buildplot_delete_v2" || call == "buildplot_recover_v2") {
            plot.isDeleted = call == "buildplot_delete_v2";
            return {};
        }
        if (asked["objectCount"].Int() > plot.most) return Map{{"ok", false}, {"overLimit", true}};
        if (asked["revision"].Int() != plot.revision + 1)
            return Map{{"ok", false}, {"stale", true}, {"revision", plot.revision}};
        return Store(plot, asked, call == "buildplot_addState");
    }

    // ---- Files

    Data Store(State& state, const Map& asked, bool adds) {
        engine::Bytes bytes = engine::FromBase64(asked["dataBytes"].Text()).value();
        state.revision++;
        if (!adds) {
            state = {.revision = state.revision, .whole = int(files_.size())};
            files_.push_back(std::move(bytes));
            return Map{{"ok", true}, {"revision", state.revision}};
        }
        if (state.added < 0) state.added = int(files_.size()), files_.emplace_back();
        engine::Bytes& file = files_[std::size_t(state.added)];
        file.resize(state.bytes);
        for (int i = 0; i < 4; i++) file.push_back(std::byte(bytes.size() >> (8 * i)));
        file.insert(file.end(), bytes.begin(), bytes.end());
        state.bytes = file.size();
        return Map{{"ok", true}, {"revision", state.revision}};
    }

    static std::string Url(int file) { return file < 0 ? "" : kUrl + ("/files/" + std::to_string(file)); }
    static Map Described(const State& state) {
        return {{"revision", state.revision},
                {"stateUrl", Url(state.whole)},
                {"additions", Map{{"url", Url(state.added)}, {"bytes", int(state.bytes)}}}};
    }
    static Data Described(const std::map<std::string, Plot>& plots) {
        std::vector<Data> all;
        for (const auto& [id, plot] : plots) {
            Map one = Described(plot);
            one.Set("plotId", id), one.Set("assignedUserObjectId", plot.user);
            if (!plot.isDeleted) all.emplace_back(std::move(one));
        }
        return all;
    }

    std::optional<engine::WebReply> Get(const std::string& url) const {
        const std::string files = Url(0).substr(0, Url(0).size() - 1);
        if (!url.starts_with(files)) return {};
        return engine::WebReply{
            .end = engine::WebEnd::Ok, .status = 200, .body = files_.at(std::stoul(url.substr(files.size())))};
    }

    // ---- Checkpoints

    void KeepCheckpoint(bool always) {
        constexpr std::size_t kMost = 48;
        const engine::DateTime now = engine::DateTime::Now();
        if (!frame_.IsStored() || (!always && !checkpoints_.empty() && now.SecondsSince(checkpoints_.back().time) < 3600))
            return;
        checkpoints_.push_back({now, frame_, plots_});
        std::erase_if(checkpoints_.back().plots,
                      [](const auto& plot) { return plot.second.isDeleted || !plot.second.IsStored(); });
        if (checkpoints_.size() > kMost) checkpoints_.erase(checkpoints_.begin()), forgotten_++;
    }
    Data History() const {
        std::vector<Data> all;
        for (std::size_t i = checkpoints_.size(); i-- > 0;)
            all.emplace_back(Map{{"checkpointId", std::to_string(forgotten_ + i)}});
        return all;
    }
    Data Then(const std::string& id) {
        const std::size_t number = std::stoul(id);
        if (number < forgotten_) throw engine::Parse::Fault(141, "There is no such state.");
        const Checkpoint then = checkpoints_.at(number - forgotten_);
        KeepCheckpoint(true);
        Map answer = Described(then.frame);
        answer.Set("plots", Described(then.plots));
        return answer;
    }

    const std::function<Fate(const std::string&)> fate_;
    const std::function<double()> delay_;
    State frame_;
    std::map<std::string, Plot> plots_;
    std::vector<engine::Bytes> files_;
    std::vector<Checkpoint> checkpoints_;
    std::size_t forgotten_ = 0;  // checkpoints
    engine::Subscription sending_ =
        engine::Web::Answer([this](const engine::WebRequest& request) { return Get(request.url); });
};

}  // namespace game
