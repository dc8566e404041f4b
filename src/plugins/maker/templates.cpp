#include "plugins/maker/templates.h"

// clang-format off
const std::array<PlTemplate, 11> PL_TEMPLATES = {{
{L"Hello", L"One command that says hi", 0,
 "Says hello.",
R"code(on command hello "Says hello" {
    reply "Hello {mention}! 👋"
}
)code"},

{L"Welcome", L"Greets people who join", 9,
 "Welcomes new members.",
R"code(setting channel welcome "Welcome channel" "Where new members are greeted"

on join {
    send to welcome "Welcome to {server}, {mention}! You're member #{members}."
}
)code"},

{L"Word filter", L"Removes a word the server picks", 5,
 "Deletes messages with a word the server picks.",
R"code(setting text word "Word to remove"

on message {
    if message contains set.word {
        delete
        send "{mention}, please keep it friendly."
    }
}
)code"},

{L"Colour roles", L"/color red gives the role called red", 19,
 "Lets people pick a colour role with /color.",
R"code(setting roles colors "Colour roles" "The roles people can pick with /color"

on command color "Pick a colour role" {
    role clear colors
    role add colors named arg1
    if has role colors {
        reply "Done - enjoy your new colour, {mention}!"
    } else {
        reply "There's no colour called {arg1}."
    }
}
)code"},

{L"Counter", L"/count adds one to a shared total", 13,
 "Counts together with /count.",
R"code(on command count "Adds one to the server's count" {
    add 1 to "count" into n
    reply "{user} counted to {var.n}!"
}
)code"},

{L"Dice", L"/roll or /roll 20 rolls a dice", 12,
 "Rolls dice.",
R"code(on command roll "Roll a dice (/roll 20 for 20 sides)" {
    sides = 6
    if arg1 > 1 and arg1 <= 1000 {
        sides = arg1
    }
    n = random 1 to sides
    reply "🎲 {user} rolled {var.n} (1-{var.sides})"
}
)code"},

{L"Levels", L"Messages give points, with level-ups", 13,
 "Points for chatting and a level-up message.",
R"code(on message {
    add 1 to "xp-{user.id}" into xp
    if xp in "50, 200, 500, 1000" {
        reply "🎉 {mention} reached {var.xp} points!"
    }
}

on command points "Shows your points" {
    load xp from "xp-{user.id}"
    if xp is empty {
        xp = 0
    }
    reply "{user}, you have {var.xp} points."
}
)code"},

{L"Daily message", L"Posts on a timer", 15,
 "Posts a message every day.",
R"code(setting channel daily "Channel for the daily message"
setting text text "The message" "What to post every day"

on every 24 hours {
    send to daily set.text
}
)code"},

{L"Magic 8-ball", L"/ask gives a random answer", 25,
 "Answers questions with /ask.",
R"code(on command ask "Ask the magic 8-ball" {
    if args is empty {
        reply "Ask me something, like /ask Will it rain?"
        stop
    }
    answer = pick("Yes! | No. | Maybe... | Ask again later | Definitely | I doubt it")
    reply "🎱 {var.answer}"
}
)code"},

{L"Daily reward", L"/daily gives coins once a day", 14,
 "A daily reward with a cooldown.",
R"code(# once every 24 hours per person
on command daily "Collect your daily coins" {
    if cooldown 24 hours {
        add 100 to "coins-{user.id}" into coins
        reply "🪙 +100! You now have {var.coins} coins, {user}."
    } else {
        reply "You already collected today, {user}. Come back tomorrow!"
    }
}
)code"},

{L"Raffle", L"/enter joins, /draw picks a winner", 14,
 "A raffle: people join with /enter, an admin draws a winner.",
R"code(on command enter "Join the raffle" {
    load saved from "raffle"
    people = split(saved, ",")
    if username in people {
        reply "You're already in, {user}!"
        stop
    }
    people.add(username)
    save "raffle" = people
    n = people.length()
    reply "{user} joined the raffle - {var.n} in so far."
}

on command draw "Pick the raffle's winner" {
    load saved from "raffle"
    people = split(saved, ",")
    n = people.length()
    if n == 0 {
        reply "Nobody has joined yet."
        stop
    }
    winner = people.random()
    reply "🎉 The winner is {var.winner}, out of {var.n}!"
    erase "raffle"
}
)code"},
}};
// clang-format on
