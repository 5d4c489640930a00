#pragma once

#include <optional>
#include <string_view>

#include "engine/assets/assets.h"
#include "engine/assets/data_asset.h"
#include "engine/types/codec.h"

namespace game {

// The data of a JSON file of the game's content. Each type T has one such file, which is read once and kept. Empty while the
// file is missing.
template <class T> const T& Catalogue(std::string_view path, T (*parse)(std::string_view) = nullptr) {
    static const T none;
    static std::optional<T> kept;
    if (const auto* text = kept ? nullptr : engine::Assets::Load<engine::TextAsset>(path))
        kept = parse ? parse(text->Text()) : engine::FromJson<T>(text->Text());
    return kept ? *kept : none;
}

}  // namespace game
