// The desktop's input method: a client of ibus's own library, whose protocol fcitx speaks as well, or of X's protocol
// where the user has chosen a method that speaks no other. It lives in a thread of its own, so every call returns at
// once, and a method that hangs stops nothing. What the method has to say comes to the interface thread, as a QvSaid.
// Called by typing.cpp alone, on that thread.
#pragma once
#include <cstdint>
#include <string>

struct QvMethodKey {
    uint32_t symbol = 0, code = 0, state = 0; // as X has them
    bool down = true;
};

struct QvSaid {
    enum What { came, went, began, answer, word, text, key } what;
    int round = 0;          // which `began` was the last before it
    bool kept = false;      // the answer: the key is the method's own
    bool late = false;      // the answer: it did not come in time
    std::string utf8 = {};  // of a word that is not finished, or a text that is
    std::string lines = {}; // below that word's characters, as qv_lineBelow() tells them
    QvMethodKey pressed{};  // a key that the method presses itself, or hands back
};

void qv_startMethod();
void qv_sendToMethod(const QvMethodKey& key);  // an answer comes, in any case, to a key that goes down
void qv_beginMethod(int round, bool reads);    // it forgets what it had, and is to read the keys of a field, or none
void qv_placeMethod(int x, int y, int height); // of the caret, on the screen: there its proposals go
void qv_hearMethod(const QvSaid& said);        // in typing.cpp

// ---- xmethod.cpp, for inputmethod.cpp ----

typedef struct _GMainContext GMainContext;

bool qv_wantsXMethod();
void qv_findXMethod(GMainContext* thread); // whenever it comes
void qv_haveXMethod(bool there);
void qv_sayOfMethod(QvSaid said);
bool qv_pressForXMethod(const QvMethodKey& key); // whether it keeps the key
void qv_beginXMethod(bool reads);
void qv_placeXMethod(int x, int y);
