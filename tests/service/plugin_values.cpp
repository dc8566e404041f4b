// The values of programs: numbers, texts and lists. Only the letters A to Z have upper and lower case.
#include "plugin_program.h"
#include "world.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <random>

namespace standin {

// Carries out the arithmetic, text and list blocks of a plugin program and prepares the words an
// event offers it. Values travel as text and become numbers, letters or items just for the
// calculation. doMath, doText and doList take the name of an operation, put a result in out and
// return false for a name they don't know, with out left as it was. Poor input is not refused:
// text that is no number counts as 0, and a position outside a list reads as empty text.
static const size_t LONGEST_LIST = 200;

// The set of characters keeps out what strtod would also take, such as hex, inf, nan and leading
// spaces. The whole text must then be used up, so 1-2 fails, and 1e999 fails because it overflows
// to infinity.
bool isNumber(const std::string& text) {
    char* end = nullptr;
    return !text.empty() && text.find_first_not_of("0123456789.-+e") == std::string::npos &&
           std::isfinite(strtod(text.c_str(), &end)) && !*end;
}

double numberOf(const std::string& text) { return isNumber(text) ? strtod(text.c_str(), nullptr) : 0; }
// The clamp comes before the cast, because converting a double that doesn't fit the integer type
// is undefined.
static Id wholeOf(const std::string& text) { return Id(std::clamp(numberOf(text), -1e15, 1e15)); }

std::string textOf(double number) {
    char text[32];
    // Fifteen digits hide binary rounding: 0.1 + 0.2 prints as 0.3. Infinity, nan and -0 all print
    // as 0.
    snprintf(text, sizeof text, "%.15g", std::isfinite(number) && number ? number : 0);
    return text;
}

// Two numbers compare by value, so 9 comes before 10 and 1.0 equals 1. Otherwise both compare as
// text, without regard to case.
int compare(const std::string& a, const std::string& b) {
    if (isNumber(a) && isNumber(b)) return (numberOf(a) > numberOf(b)) - (numberOf(a) < numberOf(b));
    return lower(a).compare(lower(b));
}

static std::string trimmed(const std::string& text) {
    size_t first = text.find_first_not_of(" \n");
    return first == std::string::npos ? "" : text.substr(first, text.find_last_not_of(" \n") - first + 1);
}

// The separator must not be empty, or at would never move and the loop would never end.
// Neighbouring and trailing separators give empty pieces: "a,b," gives a, b and an empty text, so
// replace loses no separator.
static Texts piecesOf(const std::string& text, const std::string& separator) {
    Texts pieces;
    for (size_t at = 0, end = 0; end < text.size(); at = end + separator.size()) {
        end = std::min(text.find(separator, at), text.size());
        pieces.push_back(text.substr(at, end - at));
    }
    return pieces;
}

Texts itemsOf(const std::string& text, const std::string& separator) {
    Texts items = piecesOf(text, separator.empty() ? " " : separator);
    for (std::string& item : items) item = trimmed(item);
    std::erase(items, "");
    return items;
}

std::string joined(const Texts& items, const std::string& separator) {
    std::string text;
    // Tells the first item by its address, so a later item with the same text still gets its
    // separator.
    for (const std::string& item : items) text += (&item == &items[0] ? "" : separator) + item;
    return text;
}

static std::mt19937_64& dice() {
    thread_local std::mt19937_64 generator{std::random_device()()};
    return generator;
}

Id randomBetween(Id low, Id high) {
    return std::uniform_int_distribution<Id>(std::min(low, high), std::max(low, high))(dice());
}

static std::string itemAt(const Texts& items, Id position) { // positions start at 1
    return position >= 1 && position <= Id(items.size()) ? items[size_t(position - 1)] : "";
}

// For an empty list randomBetween(1, 0) gives 0 or 1, and itemAt answers both with an empty text.
static std::string anyOf(const Texts& items) { return itemAt(items, randomBetween(1, Id(items.size()))); }

// ---- the blocks ----

bool doMath(const std::string& op, const std::string& a, const std::string& b, std::string& out) {
    double x = numberOf(a), y = numberOf(b), digits = pow(10, std::clamp(floor(y), 0.0, 10.0));
    // All results are worked out before op is looked up, so each must cope with any input: the
    // division tests y, and a nan from sqrt(-1) or fmod(5, 0) becomes 0 in textOf.
    const std::map<std::string, double> results = {{"+", x + y},
                                                   {"-", x - y},
                                                   {"*", x * y},
                                                   {"/", y ? x / y : 0},
                                                   {"%", fmod(x, y)},
                                                   {"min", std::min(x, y)},
                                                   {"max", std::max(x, y)},
                                                   {"round", round(x * digits) / digits},
                                                   {"abs", fabs(x)},
                                                   {"floor", floor(x)},
                                                   {"ceil", ceil(x)},
                                                   {"pow", pow(x, y)},
                                                   {"sqrt", sqrt(x)},
                                                   {"rand", double(randomBetween(wholeOf(a), wholeOf(b)))}};
    if (!results.count(op)) return false;
    out = textOf(results.at(op));
    return true;
}

static Texts lettersOf(const std::string& text) {
    Texts letters;
    for (char byte : text) {
        // In UTF-8 a byte of the form 10xxxxxx continues a letter, so é, the bytes C3 A9, stays
        // one entry. The test for empty keeps back() valid if the text starts with such a byte.
        if (letters.empty() || (byte & 0xC0) != 0x80) letters.emplace_back();
        letters.back() += byte;
    }
    return letters;
}

static std::string capitals(std::string text, bool initialsOnly) {
    for (size_t i = 0; i < text.size(); i++)
        if (text[i] >= 'a' && text[i] <= 'z' && (!initialsOnly || !i || text[i - 1] == ' ')) text[i] -= 'a' - 'A';
    return text;
}

static std::string part(const Texts& letters, const std::string& start, const std::string& length) {
    // "hello" with start 2 and length 3 gives from 1 and to 4, so "ell". A start below 1 counts as
    // 1, and a negative length gives an empty text.
    Id size = Id(letters.size()), from = std::clamp<Id>(wholeOf(start) - 1, 0, size);
    Id to = length.empty() ? size : std::clamp(from + wholeOf(length), from, size);
    return joined({letters.begin() + from, letters.begin() + to}, "");
}

static std::string repeated(const std::string& text, Id times) {
    std::string all;
    // Without the test for empty text a huge count would loop on with nothing growing. The size is
    // checked before adding, so the result can pass LONGEST_TEXT by less than one copy.
    for (Id i = 0; i < times && !text.empty() && all.size() < LONGEST_TEXT; i++) all += text;
    return all;
}

static std::string backwards(const Texts& letters) { return joined({letters.rbegin(), letters.rend()}, ""); }

static size_t placeOf(const std::string& wanted, const std::string& text) { // starts at 1; 0 if not found
    size_t found = lower(text).find(lower(wanted));
    // find counts bytes, so the letters before the match are counted instead: b in "ééb" is at
    // byte 4 but gives 3.
    return found == text.npos ? 0 : lettersOf(text.substr(0, found)).size() + 1;
}

bool doText(const std::string& op, const std::string& a, const std::string& b, const std::string& c, std::string& out) {
    // replace returns a unchanged when b is empty, since piecesOf can't take an empty separator.
    // pick splits at | if there is one, so its items may then contain commas.
    if (op == "upper") out = capitals(a, false);
    else if (op == "lower") out = lower(a);
    else if (op == "title") out = capitals(lower(a), true);
    else if (op == "length") out = std::to_string(lettersOf(a).size());
    else if (op == "count") out = std::to_string(itemsOf(a, " ").size());
    else if (op == "trim") out = trimmed(a);
    else if (op == "word") out = itemAt(itemsOf(a, " "), wholeOf(b));
    else if (op == "replace") out = b.empty() ? a : joined(piecesOf(a, b), c);
    else if (op == "join") out = a + b;
    else if (op == "pick") out = anyOf(itemsOf(a, a.find('|') == std::string::npos ? "," : "|"));
    else if (op == "reverse") out = backwards(lettersOf(a));
    else if (op == "repeat") out = repeated(a, wholeOf(b));
    else if (op == "find") out = std::to_string(placeOf(b, a));
    else if (op == "sub") out = part(lettersOf(a), b, c);
    else return false;
    return true;
}

static bool sortsBefore(const std::string& a, const std::string& b) { // numbers before texts
    // Numbers go first as a group because compare alone can run in a circle: 9 is before 10 by
    // value, but 10 is before 1a and 1a before 9 as text. Sorting needs a consistent order.
    return isNumber(a) != isNumber(b) ? isNumber(a) : compare(a, b) < 0;
}

bool doList(const std::string& op, Texts& list, const std::string& a, const std::string& b, std::string& out) {
    // Position 0 or one past the end makes remove and set do nothing yet return true; "last" on an
    // empty list is such a 0. insert clamps instead, so 99 appends to a short list.
    Id size = Id(list.size()), position = a == "last" ? size : wholeOf(a);
    auto match = std::ranges::find_if(list, [&](const std::string& item) { return !compare(item, a); });
    if (op == "new") list = itemsOf(a);
    else if (op == "split") list = itemsOf(a, b);
    else if (op == "add") list.push_back(a);
    else if (op == "insert")
        list.insert(list.begin() + std::clamp<Id>(b == "last" ? size : wholeOf(b) - 1, 0, size), a);
    else if ((op == "remove" || op == "set") && (position < 1 || position > size)) return true;
    else if (op == "remove") list.erase(list.begin() + position - 1);
    else if (op == "set") list[size_t(position - 1)] = b;
    else if (op == "removeval") list.erase(match, match + (match != list.end()));
    else if (op == "get") out = itemAt(list, position);
    else if (op == "length") out = std::to_string(size);
    else if (op == "index") out = std::to_string(match == list.end() ? 0 : match - list.begin() + 1);
    else if (op == "random") out = anyOf(list);
    else if (op == "join") out = joined(list, a);
    else if (op == "sort") std::stable_sort(list.begin(), list.end(), sortsBefore);
    else if (op == "sortdesc") std::stable_sort(list.rbegin(), list.rend(), sortsBefore);
    else if (op == "shuffle") std::ranges::shuffle(list, dice());
    else if (op == "reverse") std::ranges::reverse(list);
    else if (op == "clear") list.clear();
    else if (op == "sum") {
        double sum = 0;
        for (const std::string& item : list) sum += numberOf(item);
        out = textOf(sum);
    } else if (op == "unique") {
        std::set<std::string> seen;
        std::erase_if(list, [&](const std::string& item) { return !seen.insert(lower(item)).second; });
    } else return false;
    // Adding to a full list drops the new item, while inserting at the front drops the last one.
    list.resize(std::min(list.size(), LONGEST_LIST));
    return true;
}

// ---- fill-ins and objects ----

TextMap fillsOf(const PJ& handler, const std::string& text) {
    TextMap fills;
    for (const char* word : {"user", "user.name", "user.id", "mention", "channel", "channel.id", "message", "command",
                             "args", "emoji", "loop"})
        fills[word] = "";
    std::string on = handler["on"].text;
    if (on == "command") fills["command"] = handler["name"].text;
    if (on == "command" || on == "function") fills["args"] = trimmed(text);
    if (on == "message") fills["message"] = text;
    if (on == "reaction") fills["emoji"] = handler["emoji"].kind ? handler["emoji"].text : text;
    Texts words = itemsOf(fills["args"], " ");
    // arg1 to arg9 exist for every event; those without a word are empty.
    for (int i = 1; i <= 9; i++) fills["arg" + std::to_string(i)] = itemAt(words, i);

    // Read once, so that time, date, hour and timestamp describe the same moment.
    time_t now = time(nullptr);
    tm local;
    localtime_r(&now, &local);
    for (auto [word, format] : {std::pair{"time", "%H:%M"}, {"date", "%Y-%m-%d"}, {"weekday", "%A"}}) {
        char shown[64];
        fills[word].assign(shown, strftime(shown, sizeof shown, format, &local));
    }
    fills["hour"] = std::to_string(local.tm_hour);
    fills["minute"] = std::to_string(local.tm_min);
    fills["timestamp"] = std::to_string(now);
    fills["random"] = std::to_string(randomBetween(1, 100));
    return fills;
}

std::string jsonOf(const TextMap& object) {
    Texts members;
    for (auto& [key, value] : object) members.push_back(pjStr(key) + ":" + pjStr(value));
    return "{" + joined(members, ",") + "}";
}

TextMap mapOf(const std::string& json) {
    TextMap map;
    if (PJ object; pjRead(json, object))
        for (auto& [key, value] : object.members) map[key] = value.str();
    return map;
}

} // namespace standin
