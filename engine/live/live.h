#pragma once

// Moving pictures for a browser, by WebRTC. A library of its own, since it needs GStreamer: the program opens it when somebody
// wants to watch, and goes without where it is missing. Any thread; one viewer's calls one at a time.
extern "C" {

struct LiveViewer;

struct LiveOffer {
    const char* description;  // the offer of the viewer's browser, as SDP
    // Servers that lead from network to network: "stun://host:port", "turn://name:password@host:port?transport=udp". None:
    // only networks that reach each other.
    const char* const* iceServers;
    int iceServerCount;
};

struct LiveLibrary {
    // Takes up to some seconds. nullptr: `why` says it.
    LiveViewer* (*open)(const LiveOffer*, char* why, int whySize);
    const char* (*answer)(LiveViewer*);  // the answer for the browser. It is complete, and nothing is sent later
    void (*addCandidate)(LiveViewer*, int line, const char* candidate);
    // Pixels of four bytes, the lowest row first; the size may change. False: the viewer has gone.
    bool (*show)(LiveViewer*, const void* pixels, int width, int height);
    void (*tell)(LiveViewer*, const char* text);  // on the channel "camera-metadata", if the viewer has opened channels
    void (*close)(LiveViewer*);
};

// The functions that the program looks up by name.
const LiveLibrary* OpenLiveLibrary();
}
