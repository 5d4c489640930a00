#pragma once

#include <map>
#include <memory>
#include <optional>

#include "engine/net/parse/query.h"
#include "game/editor/inspector/presets/preset_options.h"

namespace game {

// Options that are records of the backend; their ids are the keys. Empty until it is loaded.
//     auto& flags = ParseQueryPresetOptions::Create();
//     flags.Configure("Mine").ClassName<FlagEvent>("FlagEvent").NameField("userPrompt").Limit(50);
class ParseQueryPresetOptions final : public PresetPropertyOptions {
public:
    using Query = engine::Parse::Query;
    using Record = std::shared_ptr<engine::Parse::Record>;

    class ConfigBuilder {
    public:
        explicit ConfigBuilder(ParseQueryPresetOptions& target) : target_(target) {}

        template <class T>
        ConfigBuilder& ClassName(std::string name) {  // T: the C++ class that is registered for this class of the backend
            target_.className_ = std::move(name), target_.find_ = &Find<T>, target_.get_ = &Get<T>;
            return *this;
        }
        ConfigBuilder& NameField(std::string field) { return target_.nameField_ = std::move(field), *this; }
        ConfigBuilder& Limit(int most) { return target_.limit_ = std::max(most, 1), *this; }
        // Each filter makes a query of its own, and the records of the first filter come first.
        ConfigBuilder& Filter(std::function<void(Query&)> filter) {
            return target_.filters_.push_back(std::move(filter)), *this;
        }

    private:
        ParseQueryPresetOptions& target_;
    };

    static ParseQueryPresetOptions& Create();  // the caller destroys it
    ConfigBuilder Configure(std::string label);

    // names records to which the backend gives no name. None: their ids are shown
    std::function<std::string(const std::string& id)> nameOfNameless;

    // Replaces the list, and puts the current selection in front if the query did not find it. Calls during a load share
    // that load. Failures are logged, and leave the list as it was.
    engine::Task<> LoadAsync(engine::Cancel = {}) override;
    Record GetObject(std::string_view id) const;  // null: no such record is loaded

    int Count() const override { return int(items_.size()); }
    const PresetPropertyOption& At(int index) const override { return items_.at(index); }

    static void Describe(engine::Type<ParseQueryPresetOptions>&);

private:
    template <class T> static engine::Task<std::vector<Record>> Find(Query query, engine::Cancel cancel) {
        const auto found = co_await query.Find<T>(std::move(cancel));
        co_return std::vector<Record>(found.begin(), found.end());
    }
    template <class T> static engine::Task<Record> Get(std::string id, engine::Cancel cancel) {
        co_return co_await Query::Get<T>(std::move(id), std::move(cancel));
    }

    engine::Task<> Fill(engine::Cancel);
    engine::Task<> AddCurrentSelection(engine::Cancel);
    void AddObject(const Record&, bool inFront);

    std::vector<PresetPropertyOption> items_;
    std::map<std::string, Record, std::less<>> objectsByKey_;
    bool loading_ = false;

    std::string className_, nameField_;
    int limit_ = 50;
    std::vector<std::function<void(Query&)>> filters_;
    engine::Task<std::vector<Record>> (*find_)(Query, engine::Cancel) = nullptr;
    engine::Task<Record> (*get_)(std::string, engine::Cancel) = nullptr;
};

}  // namespace game
