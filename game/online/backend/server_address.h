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
    std::string Text() const;   // without what Typed adds by itself
    std::string Shown() const;  // where it leads, in one spelling; the same server's are equal, whatever was typed
};

// How people type a server's own key (see Web::Trust): its first 100 bits, as twenty letters and digits.
std::string KeyInLetters(std::string_view own);

}  // namespace game
