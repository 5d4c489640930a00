#include "game/online/levels/store_calls.h"

#include "engine/net/parse/record.h"

using namespace engine;

namespace game {

static constexpr int64_t kTicksPerMs = DateTime::kTicksPerSecond / 1000;

std::vector<std::string> TextsOf(const Parse::Data& list) {
    std::vector<std::string> texts;
    for (const Parse::Data& item : list.List())
        if (item.GetKind() == Parse::Data::Kind::Text) texts.push_back(item.Text());
    return texts;
}

Parse::Data IdOf(const Parse::Record* record) { return record && !record->Id().empty() ? record->Id() : Parse::Data(); }

PageToken NextPageOf(const Parse::Map& answer) {
    const std::string& next = answer["next_page"].Text();
    return next.empty() ? PageToken::End() : PageToken(next);
}

std::optional<DateTime> UtcFromMs(const Parse::Data& data) {
    const DateTime epoch = DateTime::FromUnix(0);
    const auto ms = Conversion::AsNumber(data).To<int64_t>();
    if (!ms || *ms < -epoch.ticks / kTicksPerMs || *ms > (DateTime::Largest().ticks - epoch.ticks) / kTicksPerMs) return {};
    return DateTime{epoch.ticks + *ms * kTicksPerMs, true};
}

int64_t MsOf(DateTime moment) { return (moment.Utc().ticks - DateTime::FromUnix(0).ticks) / kTicksPerMs; }

}  // namespace game
