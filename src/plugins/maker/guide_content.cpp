/*
 * Holds the whole text of the guide as one constant table, in reading order. Each section has a
 * title, an icon, an introduction, rows for a table and worked examples. The guide's painter goes
 * through it to show a section or to search, and the examples' code is compiled from here to be
 * drawn as blocks and added to plugins. A section is known by its position alone: the list, the
 * links to neighbours and the PL_GUIDE constants all use it. When a section is inserted, moved or
 * removed, constants that name a later position have to follow.
 */
#include "plugins/maker/guide_content.h"

// clang-format off
const std::vector<PlGuideSec>& plGuide() {
    // Built at the first call and then kept. An example's code has to compile by itself, so it
    // declares each setting and function it uses; otherwise its button to add it does nothing. The
    // codes are literals because their addresses identify them. Raw strings keep quotes and line
    // breaks as typed, up to the closing mark with the word code. Limits in the texts, such as 600
    // blocks or 100 rounds, are plain words that nothing here derives from the program, so they
    // must be changed by hand. The empty rows under "All blocks" are filled in by rowsOf.
    static const std::vector<PlGuideSec> G = {

{L"Start here", Ic::Info,
 L"A plugin is a set of events (\"When someone uses /hello\") and the blocks that run when they happen (\"Reply "
 L"Hello!\").\n\n"
 L"Build it from blocks, or switch to Code and type the same thing as text - Ctrl+E switches, and nothing is "
 L"lost either way.\n\n"
 L"The quick way to work: press Ctrl+K (or just start typing) to add a block, type its values, press Enter, and "
 L"carry on. Press F5 to test what you made - a test shows every step and never posts anything. When it works, "
 L"Save, add it to a server you manage (Server settings > Plugins > Browse plugins lists your own plugins, even "
 L"private ones) and publish it to the library if others should be able to use it.",
 {},
 {
  {L"Your first plugin",
   L"One event, one block: when someone types /hello, the plugin answers.",
R"code(on command hello "Says hello" {
    reply "Hello {mention}!"
})code"},
  {L"Several events",
   L"A plugin can react to many things at once - up to 40 events and functions, 20 of them commands.",
R"code(setting channel lobby "Welcome channel"

on join {
    send to lobby "Welcome, {mention}!"
}

on command rules "Shows the rules" {
    reply "Be kind and have fun."
})code"},
 }},

{L"The canvas", Ic::Move,
 L"Blocks snap together like puzzle pieces. An event (\"When...\", the block with the round top) starts a stack, "
 L"and the blocks under it run top to bottom. Blocks with a mouth - If, Repeat, For each - hold other blocks "
 L"inside.\n\n"
 L"Drag a block from the left onto the canvas: near another block it snaps into place (a grey shadow shows "
 L"where). Dragging a block takes the blocks under it along; hold Alt or Ctrl to take just the one. Blocks "
 L"dropped on their own become a loose stack - it doesn't run until you snap it under an event. Drag blocks back "
 L"onto the list on the left to delete them.\n\n"
 L"Drag the empty background (or use the mouse wheel, with Shift for sideways) to move around. The corner "
 L"buttons tidy everything into a column and bring you back to the start. Click a value in a block to change it, "
 L"or a block to see all its settings on the right.",
 {
  {L"Drag from the left", L"Add a block, or drop it under / inside another"},
  {L"Drag a block", L"Moves it and the blocks under it"},
  {L"Alt or Ctrl + drag", L"Moves just that block"},
  {L"Drop on the left", L"Deletes it"},
  {L"Drag the background", L"Move around (wheel: up / down, Shift + wheel: sideways)"},
  {L"Click a value", L"Change it right away"},
  {L"Variables tab", L"Every variable and list, what it holds, and quick blocks for it"},
 },
 {}},

{L"Events", Ic::Zap,
 L"Every plugin starts with an event. The blocks inside an event run, top to bottom, each time it happens.",
 {
  {L"on command name \"Description\"", L"Someone typed /name. Words after it are {args}, {arg1}, {arg2}..."},
  {L"on message", L"A new message in a channel everyone can see"},
  {L"on message in channel", L"...only in the channel the admin picked for that setting"},
  {L"on join  /  on leave", L"Someone joined or left the server"},
  {L"on reaction \"emoji\"", L"Someone reacted (leave the emoji out for any reaction)"},
  {L"on every 30 minutes", L"A timer: 5 minutes to 7 days (minutes, hours or days)"},
 },
 {
  {L"When a /command is used",
   L"Runs when someone types /name. The command's own message isn't posted. The description shows in the / list.",
R"code(on command greet "Greets someone" {
    reply "{user} says hi to {arg1}!"
})code"},
  {L"When a message is sent",
   L"Runs for each new message in channels everyone can see. Add \"in\" a channel setting to only watch one "
   L"channel (that can be a private one the admin picks).",
R"code(on message {
    if message contains "good morning" {
        reply "Good morning, {user}!"
    }
})code"},
  {L"When someone joins / leaves",
   L"There's no \"this channel\" here, so messages go to a channel setting.",
R"code(setting channel lobby "Welcome channel"

on join {
    send to lobby "Welcome, {mention}!"
}

on leave {
    send to lobby "{user} has left."
})code"},
  {L"When someone reacts",
   L"Runs when someone adds a reaction in a channel everyone can see - optionally only one emoji.",
R"code(on reaction "⭐" {
    send "{user} gave a star!"
})code"},
  {L"Every few minutes",
   L"Nobody started it, so there's no {user}, and messages go to a channel setting.",
R"code(setting channel news "News channel"

on every 30 minutes {
    send to news "It's {time}."
})code"},
 }},

{L"Messages", Ic::MessageSquare,
 L"Plugins post as themselves - with their name, picture and a PLUGIN tag. A plugin that sends more than 60 "
 L"messages in a minute is paused until an admin resumes it.",
 {
  {L"send \"text\"", L"Posts in the channel the event happened in"},
  {L"send to channel \"text\"", L"Posts in the channel the admin picked for a setting"},
  {L"reply \"text\"", L"Answers the message or the /command"},
  {L"react \"emoji\"", L"Adds a reaction to the message"},
  {L"delete", L"Removes the message (message events only)"},
 },
 {
  {L"Send and reply", L"",
R"code(on command ping "Checks the plugin" {
    reply "Pong!"
    send "(this one is a normal message)"
})code"},
  {L"React and delete", L"",
R"code(on message {
    if message contains "spoiler" {
        delete
    } else if message contains "thanks" {
        react "👍"
    }
})code"},
 }},

{L"Fill-ins", Ic::Pencil,
 L"Fill-ins are words in curly brackets that are replaced when the plugin runs. They work in every text: "
 L"messages, conditions, saved names... In Code mode you can also write them without brackets where a value is "
 L"expected (user instead of \"{user}\").",
 {
  {L"{user}", L"The person's display name"},
  {L"{mention}", L"@username - pings them"},
  {L"{user.name}  {user.id}", L"Their username and their number"},
  {L"{channel}  {channel.id}", L"#channel the event happened in"},
  {L"{server}  {members}", L"The server's name and how many members it has"},
  {L"{message}", L"The message text (message events)"},
  {L"{command}  {args}", L"The command's name, and everything typed after it"},
  {L"{arg1} ... {arg9}", L"One word after the command each"},
  {L"{emoji}", L"The reaction (reaction events)"},
  {L"{random}", L"A number from 1 to 100"},
  {L"{loop}", L"Inside a Repeat: 1, 2, 3..."},
  {L"{time}  {date}  {weekday}", L"The Quorvel server's clock: 14:05, 2026-11-12, Thursday"},
  {L"{hour}  {minute}  {timestamp}", L"Parts of the time; timestamp counts seconds (good for \"how long ago\")"},
  {L"{var.name}", L"A variable you set"},
  {L"{set.name}", L"A text setting the admin typed"},
 },
 {
  {L"Mixing fill-ins with text", L"",
R"code(on command whoami "Shows who you are" {
    reply "You are {user} ({mention}), it's {weekday}, {time}."
})code"},
 }},

{L"Conditions", Ic::SlidersHorizontal,
 L"If runs the blocks inside only when its condition is true; Otherwise (else) runs when it isn't. Comparisons "
 L"ignore upper / lower case, and compare numbers as numbers (10 is the same as 10.0). Combine conditions with "
 L"and / or, turn one around with not, group with ( ).",
 {
  {L"a == b    a != b", L"is / is not"},
  {L"a > b   a < b   a >= b   a <= b", L"Numbers: more, less, at least, at most"},
  {L"a contains b", L"b is somewhere in a"},
  {L"a startswith b   a endswith b", L"a begins / ends with b"},
  {L"a is empty   a is not empty", L"Nothing there (handy for a missing {arg1})"},
  {L"a is number", L"a is a number like 5 or 2.5"},
  {L"a in \"red, green, blue\"", L"a is one of the list (or: a in names, a list)"},
  {L"a between 1 and 10", L"A number from 1 to 10 (both count)"},
  {L"has role setting", L"The person has the role (or one of a role list)"},
  {L"chance 25%", L"True about one time in four"},
  {L"cooldown 30 seconds",
   L"True if this person didn't use the event in the last 30 seconds - then the cooldown starts. Add \"shared\" "
   L"for one cooldown for everyone."},
 },
 {
  {L"If / otherwise", L"",
R"code(on command age "Checks a number" {
    if arg1 is not number {
        reply "Write a number, like /age 20"
    } else if arg1 >= 18 {
        reply "Welcome!"
    } else {
        reply "Sorry, 18+ only."
    }
})code"},
  {L"And, or, not", L"",
R"code(on command open "Are we open?" {
    if hour < 9 or hour >= 17 {
        reply "Closed for the night."
    } else if hour == 12 and not weekday == "Sunday" {
        reply "Out for lunch."
    } else {
        reply "Yes, come in!"
    }
})code"},
  {L"Cooldowns",
   L"The usual pattern: the action inside, a \"please wait\" under Otherwise.",
R"code(on command hug "Gives a hug" {
    if cooldown 30 seconds {
        send "{user} hugs {arg1}!"
    } else {
        reply "Please wait a moment."
    }
})code"},
  {L"One of a list, and random chance", L"",
R"code(on message {
    if message in "hi, hello, hey" {
        if chance 25% {
            reply "Hey, {user}!"
        }
    }
})code"},
 }},

{L"Variables & maths", Ic::Plus,
 L"Variables remember a value while the event runs. Use them as {var.name} in text, or just the name in code. "
 L"Text that isn't a number counts as 0.",
 {
  {L"x = \"hello\"    x = 5    x = arg1", L"Set a variable"},
  {L"x = a + b    - * / %", L"Maths (% is the remainder)"},
  {L"x += 1    -= *= /=", L"Change it"},
  {L"x = random 1 to 6", L"A random whole number"},
  {L"x = min(a, b)    max(a, b)", L"The smaller / bigger one"},
  {L"x = round(a)    round(a, 2)", L"Round (to 2 decimals)"},
  {L"x = floor(a)    ceil(a)", L"Round down / up"},
  {L"x = abs(a)    sqrt(a)    pow(a, b)", L"Without minus, square root, power"},
 },
 {
  {L"Variables", L"",
R"code(on command double "Doubles a number" {
    n = arg1 * 2
    reply "{arg1} doubled is {var.n}"
})code"},
  {L"Random numbers", L"",
R"code(on command dice "Rolls two dice" {
    a = random 1 to 6
    b = random 1 to 6
    total = a + b
    reply "You rolled {var.total}!"
})code"},
 }},

{L"Text", Ic::Pencil,
 L"Change text into a variable.",
 {
  {L"x = upper(a)    lower(a)    title(a)", L"CAPITALS, lowercase, Capital First Letters"},
  {L"x = length(a)    count(a)", L"Number of letters / of words"},
  {L"x = trim(a)", L"Without spaces around it"},
  {L"x = word(a, 2)", L"The second word"},
  {L"x = sub(a, 1, 3)", L"Three letters starting at the first"},
  {L"x = replace(a, \"bad\", \"good\")", L"Swap every \"bad\" for \"good\""},
  {L"x = join(a, b)", L"Two texts, one after the other"},
  {L"x = pick(\"a, b, c\")", L"A random one of a list (commas or | between them)"},
  {L"x = reverse(a)", L"Backwards"},
  {L"x = repeat(a, 3)", L"Three times in a row"},
  {L"x = find(a, \"cat\")", L"Where \"cat\" starts in a (0: not there)"},
 },
 {
  {L"Text changes", L"",
R"code(on command shout "Says it loudly" {
    loud = upper(args)
    size = length(args)
    reply "{var.loud}!!! ({var.size} letters)"
})code"},
  {L"A random answer", L"",
R"code(on command ask "Answers a question" {
    answer = pick("Yes, No, Maybe")
    reply "{var.answer}!"
})code"},
 }},

{L"Saved data", Ic::Folder,
 L"Saved values stay on the server until changed or erased - even after a restart. Each server has its own "
 L"storage (1 MB, plus 512 KB for each Quor+ boost; the owner can link their own storage for up to 50 MB). Names "
 L"can use fill-ins, so \"points-{user.id}\" keeps a value for each person.",
 {
  {L"save \"name\" = value", L"Keep a value"},
  {L"load x from \"name\"", L"Read it into a variable (empty if nothing is saved)"},
  {L"add 1 to \"name\" into x", L"Count up (-1 counts down); \"into x\" is optional"},
  {L"erase \"name\"", L"Delete it"},
 },
 {
  {L"Save and load", L"",
R"code(on command setnote "Saves a note" {
    save "note" = args
    reply "Saved!"
}

on command note "Shows the note" {
    load n from "note"
    reply "The note says: {var.n}"
})code"},
  {L"A counter for each person", L"",
R"code(on command coffee "Counts your cups" {
    add 1 to "cups-{user.id}" into cups
    reply "That's cup {var.cups}, {user}."
})code"},
 }},

{L"Settings", Ic::SlidersHorizontal,
 L"Settings are what the admin chooses when adding your plugin: a channel, a role, a role list or some text. "
 L"Give each a clear label (and a hint) - that's what admins see. Blocks use channel and role settings by name; "
 L"text settings go into messages with {set.name}.",
 {
  {L"setting channel name \"Label\" \"Hint\"", L"One text channel"},
  {L"setting role name \"Label\"", L"One role"},
  {L"setting roles name \"Label\"", L"A list of roles the plugin may handle"},
  {L"setting text name \"Label\"", L"Words the admin types - use as {set.name}"},
 },
 {
  {L"All four kinds", L"",
R"code(setting channel news "News channel" "Where updates are posted"
setting role helper "Helper role"
setting roles games "Game roles" "Roles people can join"
setting text motto "Server motto"

on command motto "Shows the motto" {
    reply "Our motto: {set.motto}"
})code"},
 }},

{L"Roles", Ic::Tag,
 L"Plugins never choose roles themselves: you add a role setting, and the admin picks the actual role when "
 L"adding the plugin. With a role list (\"roles\"), the admin picks several roles your plugin may handle - then "
 L"you choose one by name. Roles with staff permissions can never be given, and admins can only pick roles below "
 L"their own.",
 {
  {L"role add setting", L"Give the role"},
  {L"role remove setting", L"Take it away"},
  {L"role toggle setting", L"Give it, or take it away if they have it"},
  {L"role add list named arg1", L"From a role list: the role with that name"},
  {L"role clear list", L"Take away every role of the list"},
  {L"if has role setting { }", L"Check for a role (or any role of a list)"},
 },
 {
  {L"Give / take / switch", L"",
R"code(setting role notify "Ping role"

on command notify "Turns pings on or off" {
    role toggle notify
    reply "Done!"
})code"},
  {L"Pick from a list",
   L"\"role clear\" takes away every role of the list first, so people have only one.",
R"code(setting roles teams "Team roles"

on command team "Joins a team" {
    role clear teams
    role add teams named arg1
    if has role teams {
        reply "You're in team {arg1}."
    } else {
        reply "There's no such team."
    }
})code"},
 }},

{L"Loops", Ic::RotateCw,
 L"Repeat runs blocks a number of times; \"Repeat while\" keeps going as long as a condition is true; \"Count\" "
 L"goes through numbers and \"For each\" through the items of a list. All stop after 100 rounds at the latest, "
 L"and an event can run 1000 steps in one go.",
 {
  {L"repeat 3 { }", L"Run the blocks three times"},
  {L"{loop}", L"The round: 1, 2, 3..."},
  {L"while condition { }", L"Run while the condition is true"},
  {L"for i = 1 to 10 { }", L"Count: i is 1, then 2... up to 10 (or down)"},
  {L"for each item in list { }", L"Once for every item of a list"},
  {L"break", L"Leave the loop right now"},
 },
 {
  {L"Counting with {loop}", L"",
R"code(on command count "Counts to three" {
    repeat 3 {
        send "{loop}..."
    }
    send "Go!"
})code"},
  {L"Counting with a variable", L"",
R"code(on command squares "Five squares" {
    for i = 1 to 5 {
        square = i * i
        send "{var.i}² = {var.square}"
    }
})code"},
  {L"Repeat while, and leaving early", L"",
R"code(on command six "Three tries for a six" {
    tries = 0
    while tries < 3 {
        tries += 1
        roll = random 1 to 6
        if roll == 6 {
            break
        }
    }
    reply "Try {var.tries}: a {var.roll}"
})code"},
 }},

{L"Lists", Ic::List,
 L"A list holds several items in order - names, words, scores. Make one, add and remove items, ask for one by "
 L"its position (1 = the first, \"last\" = the last), sort it, or go through it with \"For each\". In text, "
 L"{var.names} shows the whole list as \"a, b, c\" - and text with commas (like a setting, or a saved value) can "
 L"be turned back into a list with split. A list holds 200 items at most and lives while the event runs; save it "
 L"to keep it.",
 {
  {L"names = list(\"a, b\")", L"Make a list (list() is an empty one)"},
  {L"words = split(args, \" \")", L"Cut text into a list"},
  {L"names.add(value)", L"Add at the end"},
  {L"names.insert(value, 1)", L"Add at a position"},
  {L"names.remove(1)", L"Remove by position (or \"last\")"},
  {L"names.removeValue(value)", L"Remove the first item that matches"},
  {L"names.set(2, value)", L"Replace an item"},
  {L"x = names.get(1)", L"An item by position"},
  {L"n = names.length()", L"How many items"},
  {L"i = names.indexOf(value)", L"Where it is (0: not there)"},
  {L"x = names.random()", L"A random item"},
  {L"t = names.join(\" - \")", L"All items as text"},
  {L"t = names.sum()", L"The total of the numbers"},
  {L"names.sort()", L"A-Z / 1-9 (sortDesc: the other way)"},
  {L"names.shuffle()  .reverse()  .unique()  .clear()", L"Mix, turn around, remove repeats, empty"},
  {L"if x in names { }", L"Is it in the list?"},
  {L"for each n in names { }", L"Go through the items"},
 },
 {
  {L"A shopping list",
   L"Saved as text (\"milk, eggs\") and split back into a list each time.",
R"code(on command buy "Adds to the shopping list" {
    load saved from "shopping"
    items = split(saved, ",")
    items.add(args)
    items.sort()
    save "shopping" = items
    n = items.length()
    reply "Added {args} - {var.n} things: {var.items}"
})code"},
  {L"Going through a list", L"",
R"code(on command cheer "Cheers for everyone" {
    names = split(args, " ")
    for each n in names {
        send "Go, {var.n}!"
    }
})code"},
  {L"Biggest number", L"",
R"code(on command biggest "Finds the biggest" {
    numbers = split(args, " ")
    numbers.sortDesc()
    top = numbers.get(1)
    reply "The biggest is {var.top}."
})code"},
 }},

{L"Functions", Ic::Bot,
 L"A function is a set of blocks with a name. Write it once and run it from as many events as you like - when "
 L"you change it, every event that runs it changes too. A function uses the variables and fill-ins of the event "
 L"that runs it, and its blocks have to make sense there (a function that replies can't be run from a timer).",
 {
  {L"function name { }", L"Make a function (at the top level, like an event)"},
  {L"call name", L"Run it"},
  {L"break", L"Inside a function (outside a loop): leave the function"},
 },
 {
  {L"One function, two commands", L"",
R"code(# shows someone's points
function show {
    load p from "points-{user.id}"
    if p is empty {
        p = 0
    }
    reply "{user} has {var.p} points."
}

on command points "Shows your points" {
    call show
}

on command win "Gives you a point" {
    add 1 to "points-{user.id}"
    call show
})code"},
 }},

{L"Waiting & timers", Ic::Clock,
 L"Wait pauses for 1 second to 1 hour, then carries on. \"Every\" events run on a timer. If Quorvel's server "
 L"restarts, a waiting event doesn't continue. Up to 25 runs of one plugin can wait at the same time on a server.",
 {
  {L"wait 5 seconds    wait 10 minutes", L"Pause, then carry on"},
  {L"on every 30 minutes { }", L"A timer event (minutes, hours, days)"},
 },
 {
  {L"Countdown", L"",
R"code(on command countdown "Counts down" {
    repeat 3 {
        send "⏳"
        wait 1 second
    }
    send "Go! 🚀"
})code"},
  {L"A reminder", L"",
R"code(on command remind "In ten minutes" {
    reply "I'll remind you!"
    wait 10 minutes
    send "{mention}: {args}"
})code"},
 }},

{L"Testing", Ic::Play,
 L"Press F5 (or the Test button) to try an event without touching any server. The Test panel shows every step: "
 L"what would be sent, which role would change, what each variable became, which way every If went. Click a step "
 L"to jump to its block.\n\n"
 L"Type the words after the command (or the message text) in the box, and choose what \"has a role\" conditions "
 L"should answer. Saved values live inside the test, so a counter keeps counting from one test to the next until "
 L"you clear it. A test never waits, posts, deletes or changes roles.\n\n"
 L"When something is wrong with the plugin itself, the block with the problem gets a red frame and the bar at "
 L"the bottom says what to fix - click it to go there. To use it, add the plugin to a server you manage; with "
 L"developer mode on, its Plugins page shows each plugin's activity log.",
 {
  {L"F5", L"Run the test for the selected event"},
  {L"Green dot", L"Blocks that ran in the last test"},
  {L"Red frame", L"The block the check complains about"},
 },
 {}},

{L"Code mode", Ic::CodeXml,
 L"Code is the same plugin as text. Each line is one block; { } hold the blocks inside events, ifs and loops. "
 L"Text goes in \"quotes\"; numbers and names don't. Lines starting with # are notes - they are kept, and show "
 L"up as Note blocks.\n\n"
 L"The editor helps while you type: quotes and brackets close themselves, Enter keeps the indent, problems are "
 L"underlined with their line number, and Ctrl+Space opens a list of everything you can insert.",
 {
  {L"Ctrl+Space", L"Insert a block or snippet (type to search)"},
  {L"Ctrl+/", L"Turn the selected lines into notes and back"},
  {L"Ctrl+D", L"Duplicate the line"},
  {L"Tab  /  Shift+Tab", L"Indent / outdent the selected lines"},
  {L"Ctrl+Shift+F", L"Tidy up the whole code"},
  {L"Ctrl+F,  F3", L"Find, find next"},
  {L"F5", L"Test"},
  {L"Ctrl+E", L"Back to blocks"},
  {L"Ctrl+S", L"Save"},
 },
 {
  {L"Everything together", L"",
R"code(setting roles colors "Colour roles"

# /color red -> the role called red
on command color "Pick a colour" {
    if arg1 is empty {
        reply "Which colour? Like /color red"
        stop
    }
    role clear colors
    role add colors named arg1
    add 1 to "changes" into c
    reply "Colour changed ({var.c} changes so far)."
})code"},
 }},

{L"Keyboard", Ic::Keyboard,
 L"Everything in the block view can be done from the keyboard. The quickest way to build: Ctrl+K, type a few "
 L"letters of the block, Enter - then type its value and press Enter again.",
 {
  {L"Ctrl+K   or just type", L"Add a block after the selected one"},
  {L"↑  ↓", L"Select the block above / below"},
  {L"Enter", L"Edit the selected block (its first text box)"},
  {L"Esc", L"Back from a text box to the blocks"},
  {L"Tab", L"Next text box"},
  {L"Del", L"Delete the block"},
  {L"Ctrl+D", L"Duplicate"},
  {L"Ctrl+C  Ctrl+X  Ctrl+V", L"Copy, cut, paste - blocks travel as code, so they paste into Code mode too"},
  {L"Alt+↑  Alt+↓", L"Move the block up / down"},
  {L"←  →", L"Fold / unfold an event"},
  {L"Ctrl+Z  Ctrl+Y", L"Undo, redo"},
  {L"Ctrl+F", L"Search the block list"},
  {L"F5", L"Test the event"},
  {L"Ctrl+E", L"Switch between Blocks and Code"},
  {L"Ctrl+S", L"Save"},
  {L"F1", L"Open the guide for the selected block"},
 },
 {}},

{L"All blocks", Ic::BookOpen,
 L"Every block, with the text you would write for it in Code mode. Click a line to copy its code.",
 {},
 {}},

{L"Limits & rules", Ic::ShieldCheck,
 L"So that one plugin can't slow a server down: 600 blocks and 40 events and functions per plugin, 1000 steps "
 L"per event run, loops of 100 rounds at most, lists of 200 items, 60 messages and 60 reactions a minute per "
 L"plugin, and per server 600 visible actions a minute (sending, deleting, reacting, changing roles; +300 for "
 L"each Quor+ boost). Handling a message that needs nothing done is free.\n\n"
 L"Plugins can never read direct messages, see email addresses, phone numbers or passwords, connect to other "
 L"websites, message people privately, give out staff roles or act in channels the server keeps private. You "
 L"never see the messages your plugin handles - only a short activity log without any message text.\n\n"
 L"Everything you publish has to follow the Plugin rules in the Terms of Service: it does what it says, it "
 L"doesn't spam, scam, harass or mislead anyone, and it doesn't try to collect information about people.",
 {},
 {}},

    };
    // Each call returns the same table, so asking for it inside a loop copies nothing. Callers
    // hold references to sections while they paint, and buttons keep pointers to the code of an
    // example until they are clicked. Both stay valid because the table is constant and lives
    // until the program ends. Returning a new table per call would leave those references
    // dangling.
    return G;
}
// clang-format on
