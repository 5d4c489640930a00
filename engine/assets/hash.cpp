#include "engine/assets/hash.h"

#include <openssl/sha.h>

namespace engine {

Digest Sha256Digest(Span bytes) {
    Digest digest;
    static_assert(digest.size() == SHA256_DIGEST_LENGTH);
    SHA256(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(),
           reinterpret_cast<unsigned char*>(digest.data()));
    return digest;
}

std::string Sha256(Span bytes) {
    std::string text;
    for (const std::byte byte : Sha256Digest(bytes)) {
        text += "0123456789abcdef"[int(byte) >> 4];
        text += "0123456789abcdef"[int(byte) & 15];
    }
    return text;
}

}  // namespace engine
