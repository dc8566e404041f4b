// The real worker process, with a test or a benchmark in the client's place.
#pragma once
#include <poll.h>

#include "driver/program.h"

class Worker {
public:
    // `area` is left, top, right and bottom.
    Worker(const std::vector<int>& area, int height, int fps) : process(home, arguments(area, height, fps)) {}

    void tell(const Pkt& command) const {
        std::string bytes = encode(command);
        if (write(process.input, bytes.data(), bytes.size()) != ssize_t(bytes.size())) abort();
    }

    // Returns the worker's next packet, or one without a type if none begins within that time.
    Pkt next(int patienceMs = 60000) const {
        pollfd wanted{process.output, POLLIN, 0};
        Pkt p;
        if (poll(&wanted, 1, patienceMs) <= 0) return p;
        size_t size = 0;
        for (char byte : take(4)) size = size << 8 | uint8_t(byte);
        return decode(take(size), p) ? p : Pkt();
    }

    PersonsHome home;
    Program process;

private:
    static std::vector<std::string> arguments(std::vector<int> numbers, int height, int fps) {
        numbers.insert(numbers.end(), {height, fps, 0});
        std::vector<std::string> words = {"--share-worker"};
        for (int n : numbers) words.push_back(std::to_string(n));
        return words;
    }

    std::string take(size_t size) const {
        std::string bytes(size, 0);
        for (size_t at = 0; at < size;) {
            ssize_t got = read(process.output, &bytes[at], size - at);
            if (got <= 0) return "";
            at += size_t(got);
        }
        return bytes;
    }
};
