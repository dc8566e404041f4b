// The driver for scripts: carries out its arguments in order in the window of a program.
//   hand PID type "hello" press Return click 300 200 wait 500 save window.png
#include "driver/driver.h"

#include <cstdio>
#include <cstdlib>

int main(int count, char** words) {
    Driver hand(count > 1 ? atoi(words[1]) : 0, count > 1 ? 20000 : 0);
    if (!hand.open()) {
        fprintf(stderr, "no window\n");
        return 1;
    }
    for (int i = 2; i + 1 < count; i += 2) {
        const std::string action = words[i], what = words[i + 1];
        if (action == "type") {
            hand.type(what);
        } else if (action == "press") {
            hand.press(what);
        } else if (action == "click" && i + 2 < count) {
            hand.click(atoi(words[i + 1]), atoi(words[i + 2]));
            i++;
        } else if (action == "wait") {
            std::this_thread::sleep_for(std::chrono::milliseconds(atoi(words[i + 1])));
        } else if (action != "save" || !hand.save(what)) {
            fprintf(stderr, "cannot %s\n", words[i]);
            return 1;
        }
    }
}
