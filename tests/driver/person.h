// A user of the real client: reads the texts in its window, clicks on them, and fills in fields by their labels.
// Called by tests of whole screens, one user at a time for each home. Every action first waits for what it needs, so a
// test says what happens and never how long it takes.
#pragma once
#include <gtest/gtest.h>

#include "driver/program.h"

// A text, field or control in the window, in pixels from its top left corner.
struct Seen {
    bool field = false, focused = false;
    bool deaf = false; // a control for which a press would not count now; has no text
    int left = 0, top = 0, right = 0, bottom = 0;
    std::string text; // a password field has dots

    int x() const { return (left + right) / 2; }
    int y() const { return (top + bottom) / 2; }
    explicit operator bool() const { return right > left; }
};

class Person {
public:
    Person(const PersonsHome& home, std::vector<std::string> arguments)
        : screen(tellScreen(home)), client(home, std::move(arguments)), hand(client.pid) {}

    std::vector<Seen> look() const {
        std::vector<Seen> all;
        std::ifstream file(screen);
        for (std::string line; std::getline(file, line);) {
            std::istringstream words(line);
            std::string kind;
            Seen seen;
            if (!(words >> kind >> seen.left >> seen.top >> seen.right >> seen.bottom)) continue;
            words.get();
            std::getline(words, seen.text);
            seen.deaf = kind == "deaf";
            seen.focused = kind == "focus";
            seen.field = seen.focused || kind == "field";
            all.push_back(seen);
        }
        return all;
    }

    // Returns the text, or else a text that contains it; empty if there is none. Of several, returns the one in front.
    Seen find(const std::string& text) const {
        Seen part, whole;
        for (const Seen& seen : look()) {
            if (seen.field) continue;
            if (seen.text == text) whole = seen;
            else if (seen.text.find(text) != std::string::npos) part = seen;
        }
        return whole ? whole : part;
    }

    bool sees(const std::string& text, int patienceMs = 60000) const {
        return eventually([&] { return bool(find(text)); }, patienceMs);
    }
    bool seesNoMore(const std::string& text, int patienceMs = 60000) const {
        return eventually([&] { return !find(text); }, patienceMs);
    }

    void press(const std::string& text, Driver::Button button = Driver::left) {
        Seen there = reach([&] { return find(text); });
        ASSERT_TRUE(there) << "\"" << text << "\" is not visible in:\n" << allTexts();
        click(there.x(), there.y(), button);
    }

    // For controls without a text. Waits until the control accepts presses, because it may have just appeared.
    void clickAt(int x, int y, Driver::Button button = Driver::left) {
        eventually([&] { return !isDeaf(x, y); });
        click(x, y, button);
    }

    // Chooses a row of a context menu. If no menu opens, because the window isn't ready or in front yet, clicks again.
    void choose(const std::string& of, const std::string& row) {
        ASSERT_TRUE(eventually([&] {
            press(of, Driver::right);
            return sees(row, 3000);
        })) << "no \""
            << row << "\" for " << of << " in:\n"
            << allTexts();
        press(row);
    }

    // Types into the field below a label, replacing its text.
    void fill(const std::string& label, const std::string& text) {
        Seen there = reach([&] { return fieldUnder(label); });
        ASSERT_TRUE(there) << "no field under \"" << label << "\" in:\n" << allTexts();
        hand.click(there.x(), there.y()); // the window manager gets the click first, and keys would overtake it
        ASSERT_TRUE(eventually([&] { return fieldUnder(label).focused; }))
            << "a click did not reach \"" << label << "\"";
        hand.press("ctrl+a");
        hand.type(text);
        EXPECT_TRUE(eventually([&] { return letters(fieldUnder(label).text) == letters(text); }))
            << "\"" << label << "\" does not hold \"" << text << "\" in:\n"
            << allTexts();
    }

    // Does the same in the field that already has the focus. A line feed at the end presses Enter.
    void type(const std::string& text) {
        ASSERT_TRUE(eventually([&] { return bool(focused()); })) << "no field has the focus";
        hand.press("ctrl+a");
        hand.type(text);
    }

    Seen focused() const {
        for (const Seen& seen : look())
            if (seen.focused) return seen;
        return {};
    }

    std::string allTexts() const {
        std::string all;
        for (const Seen& seen : look())
            if (seen.field) all += "  [" + seen.text + "]\n";
            else if (!seen.deaf) all += "  " + seen.text + "\n";
            else all += "  (no press at " + std::to_string(seen.x()) + " " + std::to_string(seen.y()) + ")\n";
        return all;
    }

private:
    std::string screen; // the file to which the client writes the texts in its window

public:
    Program client;
    Driver hand;

private:
    // Waits if needed, because two quick clicks at the same place would be a double click.
    void click(int x, int y, Driver::Button button) {
        using namespace std::chrono;
        if (std::exchange(lastPlace, {x, y}) == std::pair(x, y)) std::this_thread::sleep_until(lastAt + 500ms);
        hand.click(x, y, button);
        lastAt = steady_clock::now();
    }
    std::pair<int, int> lastPlace;
    std::chrono::steady_clock::time_point lastAt;

    static std::string tellScreen(const PersonsHome& home) {
        std::string file = home.path + "/screen.txt";
        std::filesystem::remove(file);
        setenv("QUOR_TEXTS", file.c_str(), 1); // read by the program that is started next
        return file;
    }

    static size_t letters(const std::string& utf8) {
        return size_t(std::count_if(utf8.begin(), utf8.end(), [](char c) { return (c & 0xC0) != 0x80; }));
    }

    Seen fieldUnder(const std::string& label) const {
        Seen above = find(label), nearest;
        if (!above) return {};
        auto distance = [&](const Seen& field) { // vertical, plus horizontal if the field is in another column
            return field.top - above.top + std::max({0, field.left - above.right, above.left - field.right});
        };
        for (const Seen& seen : look())
            if (seen.field && seen.top >= above.top && (!nearest || distance(seen) < distance(nearest))) nearest = seen;
        return nearest;
    }

    bool isDeaf(int x, int y) const {
        const std::vector<Seen> all = look();
        return std::any_of(all.begin(), all.end(), [&](const Seen& s) {
            return s.deaf && x >= s.left && x < s.right && y >= s.top && y < s.bottom;
        });
    }

    // Returns the number of the last frame while something is animated, otherwise 0.
    unsigned movingFrame() const {
        std::string kind;
        unsigned frame = 0;
        std::ifstream(screen) >> kind >> frame;
        return kind == "moving" ? frame : 0;
    }

    // Scrolls until `find` returns something inside the window, and waits until it no longer moves.
    template <class Find>
    Seen reach(Find&& find) {
        Seen before, now;
        unsigned frameBefore = 0;
        auto calm = [&] {
            unsigned frame = movingFrame();
            if (now && frame && frame == frameBefore) return false; // no new frame yet, so it may still be moving
            before = now;
            now = find();
            frameBefore = movingFrame();
            bool still = now && !isDeaf(now.x(), now.y()) && now.left == before.left && now.top == before.top;
            if (!still) {
                std::this_thread::sleep_for(std::chrono::milliseconds(60)); // longer than a frame
                return false;
            }
            int away = now.y() < 0 ? 1 : now.y() >= hand.height() ? -1 : 0;
            if (away) hand.scroll(hand.width() / 2, hand.height() / 2, away);
            if (away) now = {};
            return !away;
        };
        return eventually(calm) ? now : Seen{};
    }
};
