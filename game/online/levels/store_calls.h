#pragma once

#include "game/online/backend/cloud_functions.h"
#include "game/online/community/paged_query.h"

// Helpers for calls to the level store and for reading its answers.
namespace game {

inline constexpr double kSlowCallSeconds = 30;

template <class T = engine::Parse::Map>
engine::Task<Response<T>> CallWithin(double seconds, std::string function, engine::Parse::Map parameters,
                                     engine::Cancel token = {}, CloudFuncOptions options = {}) {
    return ParseUtil::CallWithin<T>(seconds, std::move(function), std::move(parameters), std::move(token), options);
}

inline engine::Error InvalidAnswer() { return engine::Error("Invalid response from server"); }
inline bool IsMap(const engine::Parse::Data& data) { return data.GetKind() == engine::Parse::Data::Kind::Map; }
// Also reads numbers in texts, such as "12"; 0 for anything else
inline int GetInt(const engine::Parse::Data& data) { return Conversion::AsNumber(data).Int(); }

std::vector<std::string> TextsOf(const engine::Parse::Data& list);  // ignores items that are no texts
engine::Parse::Data IdOf(const engine::Parse::Record*);             // none for nullptr, and for what was never saved
PageToken NextPageOf(const engine::Parse::Map& answer);

// From milliseconds since 1970. Nothing: the data is no such number
std::optional<engine::DateTime> UtcFromMs(const engine::Parse::Data&);
int64_t MsOf(engine::DateTime);

}  // namespace game
