// Two real clients in one voice room, each on a display of its own: ines shares her screen, mira watches.
#pragma once
#include "driver/otherdesk.h"
#include "driver/person.h"

inline bool alike(uint32_t a, uint32_t b) { // JPEG changes colours slightly
    for (int shift : {0, 8, 16})
        if (std::abs(int(a >> shift & 255) - int(b >> shift & 255)) > 12) return false;
    return true;
}

struct Pair {
    Standin service;
    Standin::Id ines = service.addUser("ines"), mira = service.addUser("mira");
    OtherDesk desk;
    PersonsHome inesHome, miraHome;

    explicit Pair(const std::string& settings = "res=480\nfps=10\n", StandinOptions options = {.screenAcks = true})
        : service(options) {
        service.join(service.addServer("Harbour", ines), mira);
        for (auto [home, uid] : {std::pair{&inesHome, ines}, {&miraHome, mira}}) {
            home->knows(service);
            home->signIn(service, uid);
            home->write("settings.ini", "notify=0\n" + settings);
        }
    }

    std::unique_ptr<Person> joins(const PersonsHome& home, std::string address = "") {
        if (address.empty()) address = service.address();
        auto person = std::make_unique<Person>(home, std::vector<std::string>{"--server", address});
        person->press("Lounge");
        EXPECT_TRUE(person->sees(" ms")) << person->allTexts();
        return person;
    }
    std::unique_ptr<Person> sharer(const std::string& address = "") {
        auto person = desk.there([&] { return joins(inesHome, address); });
        goLive(*person);
        return person;
    }

    // The call's round buttons have no text: they are found from the call's status text below them. `place` is the
    // position in buttons, counted from the middle of the row.
    static void pressControl(Person& person, double place) {
        Seen clock = person.find(" ms");
        person.clickAt(clock.x() + int(place * 60), clock.y() - 40);
    }
    static constexpr double SHARE = 0.5, FULL_SCREEN = 1; // FULL_SCREEN only while watching

    static void goLive(Person& person) {
        ASSERT_TRUE(eventually([&] { // somebody who joins at this moment moves the button away from the press
            pressControl(person, SHARE);
            return person.sees("Go live", 3000);
        })) << person.allTexts();
        person.press("Go live");
        EXPECT_TRUE(person.sees("LIVE"));
    }
};
