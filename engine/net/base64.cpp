#include "engine/net/base64.h"

#include <openssl/evp.h>

#include <algorithm>
#include <iterator>

namespace engine {

std::string ToBase64(Span bytes) {
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');  // one more byte, since the function adds a zero at the end
    const int size = EVP_EncodeBlock(reinterpret_cast<unsigned char*>(text.data()),
                                     reinterpret_cast<const unsigned char*>(bytes.data()), int(bytes.size()));
    text.resize(std::size_t(size));
    return text;
}

std::optional<Bytes> FromBase64(std::string_view text) {
    constexpr std::string_view kSpaces = " \t\r\n";  // programs break it into lines
    std::string packed;
    if (text.find_first_of(kSpaces) != text.npos) {
        std::ranges::copy_if(text, std::back_inserter(packed), [&](char c) { return !kSpaces.contains(c); });
        text = packed;
    }
    const std::size_t padding = text.size() - text.substr(0, text.find_last_not_of('=') + 1).size();
    if (text.size() % 4 || padding > 2) return {};
    Bytes bytes(text.size() / 4 * 3);
    const int size = EVP_DecodeBlock(reinterpret_cast<unsigned char*>(bytes.data()),
                                     reinterpret_cast<const unsigned char*>(text.data()), int(text.size()));
    if (size != int(bytes.size())) return {};
    bytes.resize(bytes.size() - padding);
    return bytes;
}

Bytes FromBase64Url(std::string_view text) {
    constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    std::string usual(text.substr(0, text.find_first_not_of(kLetters)));
    std::ranges::replace(usual, '-', '+');
    std::ranges::replace(usual, '_', '/');
    usual.resize((usual.size() + 3) / 4 * 4, '=');
    return FromBase64(usual).value_or(Bytes());
}

}  // namespace engine
