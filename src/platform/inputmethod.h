// The user's input method, which makes characters out of several keys, as for Korean. Most methods speak the protocol
// of ibus; for one that speaks only X's own protocol see xmethod.cpp. The method is asked on a thread of its own, so
// every function returns immediately, even if the method hangs. What it says comes to the UI thread as a QvSaid.
// Called by typing.cpp only, on the UI thread.
#pragma once
#include <cstdint>
#include <string>

struct QvMethodKey {
    uint32_t symbol = 0, code = 0, state = 0; // as in events of the X server; `code`: the kernel's, 8 less
    bool down = true;
};

struct QvSaid {
    // came, went: a method has connected, or gone. began: it has carried out qv_beginMethod().
    enum What { came, went, began, answer, word, text, key } what;
    int round = 0;           // round of the last qv_beginMethod() that the method has carried out
    bool kept = false;       // of an answer: the method uses the key, so the client must not
    bool late = false;       // of an answer: it did not come in time
    std::string utf8 = {};   // an unfinished word, or a finished text
    std::string lines = {};  // of a word: thickness of the line below each character, see qv_lineBelow()
    size_t caret = SIZE_MAX; // of a word: how many of its characters are before the caret
    QvMethodKey pressed{};   // a key that the method itself presses, or hands back
};

void qv_startMethod();
void qv_sendToMethod(const QvMethodKey& key);  // each press gets an answer, even if there is no method
void qv_beginMethod(int round, bool reads);    // drops the unfinished word; `reads`: a text field has the caret
void qv_placeMethod(int x, int y, int height); // the caret's place on the screen; suggestions show there
void qv_hearMethod(const QvSaid& said);        // called with what the method says; in typing.cpp

// ---- xmethod.cpp, for inputmethod.cpp ----

typedef struct _GMainContext GMainContext;

bool qv_wantsXMethod();                    // true if the user has chosen a method that speaks only X's protocol
void qv_findXMethod(GMainContext* thread); // connects to the method as soon as it runs
void qv_haveXMethod(bool there);           // called when such a method has connected, or gone
void qv_postSaid(QvSaid said);
bool qv_pressForXMethod(const QvMethodKey& key); // true if the method uses the key
void qv_beginXMethod(bool reads);
void qv_placeXMethod(int x, int y);
