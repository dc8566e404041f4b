// How strong a password is: the rule, and the meter with its checklist that shows it.
// Called by the register and reset forms, and the settings page that changes the password.
// pwStrength on any thread, strengthMeter on the UI thread inside a frame.
#pragma once
#include <string>

struct PwCheck {
    int score = 0;           // 0 "Too weak" to 4 "Strong"
    bool len8 = false;       // at least 8 bytes
    bool threeKinds = false; // of lower case, upper case, digits and everything else
    bool notCommon = false;  // holds no well-known password, user name or local part of the e-mail address
};

// All lengths are bytes of the UTF-8 text. A form accepts a password by the three flags, not by the score.
PwCheck pwStrength(const std::string& password, const std::string& username, const std::string& email);

// Leave 66 below y for it.
void strengthMeter(int x, int y, int w, const std::string& password, const std::string& username,
                   const std::string& email);
