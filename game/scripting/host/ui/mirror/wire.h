#pragma once

#include <bit>
#include <cstring>
#include <string>

#include "engine/core/bytes.h"
#include "engine/core/colour.h"

// What the host and the clients of a match say to each other about the UI of scripts. Numbers are little-endian.
namespace game {

static_assert(std::endian::native == std::endian::little);

// A block is a row of operations. Each begins with its code and an int32: the id of a document or of an element.
enum class Op : uint8_t {
    DocOpen = 1,  // string layer, bool personal
    DocClose,
    Add,  // int32 parent (minus its id for a document), int16 index, Kind
    Remove,
    Move,  // parent, index
    Name,
    Classes,  // names with spaces between them
    Text,
    Value,  // uint16 length, and as many bytes
    Flags,
    Style,  // a count, and for each: property, bool present, its value if so
    Extra,  // uint16 length, and as many bytes
};
constexpr uint8_t FlagEnabled = 1, FlagClickable = 2;

enum class InputKind : uint8_t { Click, ChangeBool, ChangeInt, ChangeFloat, ChangeText };

// What a client sends to the host.
struct MirrorInput {
    int32_t id = 0;
    InputKind kind = InputKind::Click;
    int32_t number = 0;
    float real = 0;
    std::string text{};
};

struct MirrorWriter {
    engine::Bytes& to;

    template <class... T> void Put(T... plain) const { (Append(std::as_bytes(std::span(&plain, 1))), ...); }
    void Append(engine::Span bytes) const { to.insert(to.end(), bytes.begin(), bytes.end()); }
    void String(std::string_view) const;
    void Colour(engine::Colour) const;
};

// Throws a FormatError where the data ends too early.
struct MirrorReader {
    engine::Span rest;

    template <class T> T Get() {
        T plain;
        std::memcpy(&plain, Take(sizeof plain).data(), sizeof plain);
        return plain;
    }
    engine::Span Take(std::size_t count);
    bool Bool() { return Get<uint8_t>() != 0; }
    float Real(float largest);  // a number, limited to that magnitude; 0 for what is no number
    std::string_view String();
    engine::Colour Colour();
};

}  // namespace game
