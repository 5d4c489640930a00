#include "game/qa/runs/party.h"

namespace game {
namespace {

std::string TextOf(const Json& value) {
    if (value.IsNull()) return "";
    return value.AsText() ? *value.AsText() : value.Serialize();
}

template <class F> void EachOf(const Json& list, const F& call) {
    if (list.AsList())
        for (const Json& each : *list.AsList()) call(TextOf(each));
}

}  // namespace

const std::string* Party::Received(const std::string& key) {
    const auto found = received_.find(key);
    if (found != received_.end()) return &found->second;
    awaited_.insert(key);
    return nullptr;
}

void Party::Take(const Json::Map& answer) {
    EachOf(answer["acked"], [this](const std::string& key) { shares_.erase(key); });
    if (const Json::Map* const values = answer["values"].AsMap())
        for (const auto& [key, value] : *values) {
            received_[key] = TextOf(value);
            awaited_.erase(key);
        }
    EachOf(answer["barriers"], [this](const std::string& name) { passed_ |= barrier_ == name; });
}

std::optional<Json::Map> Party::Status() const {
    if (shares_.empty() && awaited_.empty() && !barrier_) return {};
    Json::Map status{{"share", Json::Map::Of(shares_)}, {"wait", Json::List(awaited_.begin(), awaited_.end())}};
    if (barrier_) status.Set("barrier", *barrier_);
    return status;
}

std::string Party::Filled(std::string line) const {
    for (const auto& [key, value] : received_) {
        const std::string place = "${" + key + "}";
        std::string word;  // the value stands between quotes in the line
        for (const char c : value) {
            if (c == '"' || c == '\\') word += '\\';
            word += c == '\n' ? ' ' : c;
        }
        for (std::size_t at = 0; (at = line.find(place, at)) != line.npos; at += word.size())
            line.replace(at, place.size(), word);
    }
    return line;
}

}  // namespace game
