#pragma once

#include <span>

#include "engine/core/bytes.h"

// Packs bytes that are much like others into little more than what differs. Any thread.
namespace game {

engine::Bytes PackDifference(engine::Span, engine::Span before);
// `before` must be the same bytes as for packing. False: the data is damaged, or has another size.
bool UnpackDifference(engine::Span packed, engine::Span before, std::span<std::byte> into);

}  // namespace game
