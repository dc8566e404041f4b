// The WebSocket layer of the web route: an HTTP upgrade at /app, then frames whose payloads form one byte stream.
// Called by wire.cpp, which runs the ordinary session inside that stream. Each object belongs to one thread.
#pragma once
#include <string>
#include <string_view>

namespace standin {

class Web {
public:
    // Reads what the client sent; appends the stream's bytes to `stream`, and what must be answered to `answer`.
    // Returns false if the connection is over.
    bool take(std::string_view bytes, std::string& stream, std::string& answer);
    bool open() const { return upgraded; }

    int refuse = 0; // HTTP status that refuses the upgrade; 0 accepts it

    static std::string frame(int opcode, std::string_view payload, bool masked = false);
    std::string ping(); // each has its own text, which the pong must repeat
    long pongs = 0;

private:
    bool upgrade(std::string& answer);

    std::string buffer;
    bool upgraded = false;
    long pings = 0;
};

} // namespace standin
