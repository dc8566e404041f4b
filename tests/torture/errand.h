// The real main window with a whole service behind it, and a connection that is cut wherever it can be.
// An errand is one thing that a person does. It is run again and again, each time by a new account: cut after each
// frame of the service, and at each frame of the client, which is once carried out and once never arrives.
// Nothing here waits for a time, and timers fire only where an errand says so.
#pragma once
#include "app/main_window.h"
#include "base/text.h"
#include "driver/driver.h"

struct Errand {
    std::function<void()> prepare; // opens and fills in, over a good connection
    std::function<void()> act;     // presses the button; once more when the first time led nowhere
    std::function<bool()> done;    // once, not twice, and the screen has moved on
    // The type of what `act` sends: the service must not hear it more often than the person pressed. Empty for a
    // question: that is the client's to ask again, and the person presses only once.
    std::string request;
};

struct Torture : MainWindow {
    void SetUp() override;
    void TearDown() override;

    // Whatever is cut: nothing waits afterwards, and the errand is either done or can be done with what was typed.
    void run(const Errand& errand);

    void settle();                                 // until the client is connected, and neither side has more to say
    void write(int slot, const std::string& text); // fills the box, and notes that it must not be lost
    void submit(const std::string& button);        // clicks and settles; what was written is spent
    std::function<void()> presses(const std::string& button) {
        return [=, this] { click(button); };
    }
    static bool closed() { return g_mo.kind == Mo::None; }
    bool inDoubt(); // the screen says that it may have gone through

    Standin service{{.captchas = false}};
    // Anew for each cut. Signed in, with the password "password", in the channel "general" of a server of one's own.
    std::string name, friendsName;
    long long me = 0, mate = 0, gid = 0, cid = 0;

protected:
    void newAccount();
    bool flush(); // waits until the service has heard all that was sent; false: the connection is another one
    int greeted = 0;

private:
    enum Cut { AFTER_ANSWER, CARRIED_OUT, NEVER_ARRIVES };
    bool attempt(const Errand& errand, Cut cut, int frame); // false: it was over before that frame
    bool exchange();
    std::string waiting();

    std::map<int, std::string> typed;
    int accounts = 0;
};
