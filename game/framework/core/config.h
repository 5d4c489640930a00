#pragma once

#include <concepts>
#include <string_view>

#include "engine/assets/data_asset.h"
#include "engine/types/record.h"

namespace game {

// Settings that lie in a file of their own: "Configs/" and the registered name of the type.
//     const auto& languages = Config::Get<LanguageConfig>();
// The asset stays the same for the whole run. To look it up costs a search by name: keep it where it is used often.
class Config : public engine::DataAsset {
public:
    static Config& Get(const engine::TypeRecord&);  // throws InvalidOperation when there is none
    template <std::derived_from<Config> T> static T& Get() { return static_cast<T&>(Get(engine::RecordOf<T>())); }
    template <std::derived_from<Config> T> static T* TryGet() { return static_cast<T*>(Find(engine::RecordOf<T>())); }

    static void Describe(engine::Type<Config>&);

protected:
    virtual void Validate() {}  // called by each Get

private:
    static Config* Find(const engine::TypeRecord&);
};

}  // namespace game
