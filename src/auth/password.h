// Tells how strong a password is, and shows it with a meter and a checklist.
// Called by the register and reset forms, and by the settings page that changes the password.
// pwStrength may be called on any thread, strengthMeter on the UI thread while painting.
#pragma once
#include <string>

struct PwCheck {
    int score = 0;           // 0 "Too weak" to 4 "Strong"
    bool len8 = false;       // at least 8 bytes
    bool threeKinds = false; // of lower case, upper case, digits and everything else
    bool notCommon = false;  // contains no well-known password, no user name and no local part of the email address
};

// Lengths are in bytes of UTF-8. The register form wants all three flags, whatever the score. Others only advise.
PwCheck pwStrength(const std::string& password, const std::string& username, const std::string& email);

// Needs a height of 66 at scale 1.
void strengthMeter(int x, int y, int w, const std::string& password, const std::string& username,
                   const std::string& email);
