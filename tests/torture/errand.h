// The real main window with a whole service, and a connection that is lost at every possible moment.
// An errand is one task of a user, such as creating a server. It is repeated with a new account each time. The
// connection is lost after each frame that the service sends, and at each frame that the client sends: once after the
// service has handled it, and once before it arrives.
// Nothing here waits for real time, and timers fire only where an errand says so.
#pragma once
#include "app/main_window.h"
#include "base/text.h"
#include "driver/driver.h"

struct Errand {
    std::function<void()> prepare; // opens the dialog and fills it in, with a good connection
    std::function<void()> act;     // presses the button; again if the first press led nowhere
    std::function<bool()> done;    // true if it was done once, not twice, and the screen has changed
    // The type of the packet that `act` sends: the service must not receive it more often than the user presses. Empty
    // for a query, which the client must repeat by itself, so the user presses only once.
    std::string request;
};

struct Torture : MainWindow {
    void SetUp() override;
    void TearDown() override;

    // Runs the errand with every possible loss. Each time nothing may wait forever, and if the errand is not done, the
    // user must be able to finish it with the texts that were typed before.
    void run(const Errand& errand);

    void settle(); // waits until the client is connected, and neither side has anything left to send
    void write(int slot, const std::string& text); // fills the field, whose text must not be lost from now on
    void submit(const std::string& button);        // clicks and settles; the texts were used and may be cleared
    std::function<void()> presses(const std::string& button) {
        return [=, this] { click(button); };
    }
    static bool closed() { return g_mo.kind == Mo::None; }
    bool inDoubt(); // true if the screen says that the request may have succeeded

    Standin service{{.captchas = false}};
    // New for each loss: a user with the password "password", signed in, in "general" of a server of their own.
    std::string name, friendsName;
    long long me = 0, mate = 0, gid = 0, cid = 0;

protected:
    void newAccount();
    bool flush(); // waits until the service has read all that was sent; false if there is a new connection by then
    int greeted = 0;

private:
    enum Cut { AFTER_ANSWER, CARRIED_OUT, NEVER_ARRIVES };
    bool attempt(const Errand& errand, Cut cut, int frame); // returns false if the errand was over before that frame
    bool exchange();
    std::string waiting();

    std::map<int, std::string> typed;
    int accounts = 0;
};
