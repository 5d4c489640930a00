#pragma once

#include <optional>
#include <string_view>

#include "engine/assets/assets.h"
#include "engine/assets/data_asset.h"
#include "engine/types/codec.h"

namespace game {

// Nothing: there is no such file. Throws FormatError for a broken one.
template <class T> std::optional<T> ReadJsonAsset(std::string_view path) {
    const auto* text = engine::Assets::Load<engine::TextAsset>(path);
    return text ? std::optional(engine::FromJson<T>(text->Text())) : std::nullopt;
}

// The one of its type: read once, and kept. Empty while the file is missing.
template <class T> const T& Catalogue(std::string_view path, T (*parse)(std::string_view) = nullptr) {
    static const T none;
    static std::optional<T> kept;
    if (const auto* text = kept ? nullptr : engine::Assets::Load<engine::TextAsset>(path))
        kept = parse ? parse(text->Text()) : engine::FromJson<T>(text->Text());
    return kept ? *kept : none;
}

}  // namespace game
