#pragma once

#include <optional>
#include <string_view>

#include "engine/assets/assets.h"
#include "engine/assets/data_asset.h"
#include "engine/types/codec.h"

namespace game {

// A catalogue of the content. Nothing: there is no such file. Throws FormatError for a broken one.
template <class T> std::optional<T> ReadJsonAsset(std::string_view path) {
    const auto* text = engine::Assets::Load<engine::TextAsset>(path);
    return text ? std::optional(engine::FromJson<T>(text->Text())) : std::nullopt;
}

}  // namespace game
