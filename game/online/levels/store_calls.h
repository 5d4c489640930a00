#pragma once

#include "game/online/backend/cloud_functions.h"
#include "game/online/community/paged_query.h"

// What the store's calls and the readers of their answers share.
namespace game {

inline constexpr double kSlowCallSeconds = 30;

template <class T = engine::Parse::Map>
engine::Task<Response<T>> CallWithin(double seconds, std::string function, engine::Parse::Map parameters,
                                     engine::Cancel token = {}, CloudFuncOptions options = {}) {
    return ParseUtil::CallWithin<T>(seconds, std::move(function), std::move(parameters), std::move(token), options);
}

inline engine::Error InvalidAnswer() { return engine::Error("Invalid response from server"); }
inline bool IsMap(const engine::Parse::Data& data) { return data.GetKind() == engine::Parse::Data::Kind::Map; }
inline int GetInt(const engine::Parse::Data& data) { return Conversion::AsNumber(data).Int(); }  // also of "12"; else 0

std::vector<std::string> TextsOf(const engine::Parse::Data& list);  // what else is in it is passed over
engine::Parse::Data IdOf(const engine::Parse::Record*);             // none for nullptr, and for what was never saved
PageToken NextPageOf(const engine::Parse::Map& answer);

std::optional<engine::DateTime> UtcFromMs(const engine::Parse::Data&);  // since 1970; nothing for what is no such number
int64_t MsOf(engine::DateTime);

}  // namespace game
