#pragma once

#include <string>
#include <string_view>

// The address of a server that a friend runs, as people read, type and pass it on: "192.168.0.12", "anna.local:8000" or
// "fe80::1%eth0", and with the server's key "club.example.org#9p1h8yafbvvxrhp1w3cw".
namespace game {

struct ServerAddress {
    std::string root;      // "https://192.168.0.12:7461"
    std::string key = {};  // the letters after "#"; empty: it names none
    bool isCertified =
        false;  // typed with "https://": the server has a usual certificate for its name, and no key of its own

    static ServerAddress Typed(std::string_view);
    // Without what Typed adds by itself
    std::string Text() const;
};

// How people type a server's own key (see Web::Trust): its first 100 bits, as twenty letters and digits.
std::string KeyInLetters(std::string_view own);

}  // namespace game
