// Signing in like a user, in the real window and with a whole service.
#include "driver/person.h"

namespace {

// Runs the real client against a service inside the test. The home already knows the service, so
// the question about its fingerprint doesn't come up unless a test removes that entry. The picture
// member keeps the captcha filled in last, which lets readPicture() recognise a new one.
struct SignIn : testing::Test {
    Standin service;
    PersonsHome home;
    SignIn() { home.knows(service); }

    std::vector<std::string> here() const { return {"--server", service.address()}; }

    // Fills in the captcha. A new one comes after the form has opened and after each refusal.
    void readPicture(Person& person) {
        // Remembers the used captcha and waits until the service has a different one. Without the
        // comparison, the old characters could be filled in again before the replacement arrives.
        std::string spent = std::exchange(picture, "");
        ASSERT_TRUE(eventually([&] { return !(picture = service.captcha()).empty() && picture != spent; }));
        person.fill("Robot check", picture);
    }
    // Needs the sign-in form on the screen and returns as soon as the button is pressed. The
    // caller has to wait for the outcome, which may be a refusal or a second factor.
    void logIn(Person& person, const std::string& name, const std::string& password) {
        ASSERT_TRUE(person.sees("Welcome back"));
        person.fill("Username or email", name);
        person.fill("Password", password);
        readPicture(person);
        person.press("Log in");
    }
    std::string picture;
};

const char* const ADDRESS = "mira@example.test";
const char* const PASSWORD = " Tidal-harbour 27 "; // blanks count

} // namespace

TEST_F(SignIn, NewUserRegistersAndStaysSignedIn) {
    {
        // The block ends this client before the next start. A second start in the same home would
        // otherwise only bring the running client to the front and end.
        Person mira(home, here());
        mira.press("Register");
        ASSERT_TRUE(mira.sees("Create an account"));
        mira.fill("Email", ADDRESS);
        mira.fill("Username", "mira");
        EXPECT_TRUE(mira.sees("Available"));
        mira.fill("Password", PASSWORD);
        EXPECT_TRUE(mira.sees("Strong"));
        // The boxes are not ticked yet and the captcha is empty, but the passwords are what the
        // form complains about first.
        mira.fill("Confirm password", "something else");
        mira.press("Create account");
        EXPECT_TRUE(mira.sees("Passwords don't match."));
        mira.fill("Confirm password", PASSWORD);
        mira.press("I am at least 16 years old");
        mira.press("I agree to the Terms");
        readPicture(mira); // this captcha will be replaced
        mira.fill("Robot check", "wrong");
        mira.press("Create account");
        EXPECT_TRUE(mira.sees("Those aren't the characters in the picture."));
        // The refusal used up the first captcha, so this waits for the next one.
        readPicture(mira);
        mira.press("Create account");

        ASSERT_TRUE(mira.sees("Check your email")) << mira.allTexts();
        // Kept to recognise the new code below. Reading the code right after the request could
        // still return this one.
        std::string code = service.code(ADDRESS);
        mira.type("123\n");
        EXPECT_TRUE(mira.sees("Enter the 6-digit code from the email."));
        mira.press("Send a new code");
        EXPECT_TRUE(mira.sees("We sent a new code to"));
        EXPECT_TRUE(eventually([&] { return service.code(ADDRESS) != code; }));
        mira.type(service.code(ADDRESS) + "\n");
        EXPECT_TRUE(mira.seesNoMore("Check your email"));
        // The file must exist before the client ends, because the next start resumes the session
        // from it.
        EXPECT_TRUE(eventually([&] { return home.has("session.dat"); }));
    }
    Pkt sent = service.heard("register").back().packet;
    // The blanks at both ends must reach the service, or the user could not sign in elsewhere with
    // the password as it was typed.
    EXPECT_EQ(sent.g("password"), PASSWORD);
    EXPECT_TRUE(service.user("mira"));

    Person again(home, here());
    EXPECT_EQ(service.waitFor("resume").packet.type, "resume");
    EXPECT_TRUE(again.seesNoMore("Signing you in..."));
    // This looks only once, which is enough because the message about signing in has already gone.
    EXPECT_FALSE(again.find("Welcome back"));
}

TEST_F(SignIn, ForgottenPasswordCanBeReset) {
    service.addUser("mira", "the old one");
    Person mira(home, here());
    logIn(mira, ADDRESS, "not the old one");
    ASSERT_TRUE(mira.sees("Wrong username or password."));
    EXPECT_EQ(mira.find("Log in").text, "Log in"); // can be pressed again

    mira.press("Forgot password?");
    mira.press("Send code"); // the form already has the address
    ASSERT_TRUE(mira.sees("a code is on its way"));
    mira.fill("Code", service.code(ADDRESS));
    mira.fill("New password", PASSWORD);
    mira.fill("Confirm new password", PASSWORD);
    mira.press("Set new password");
    ASSERT_TRUE(mira.sees("Your password was changed."));
    mira.press("Log in"); // the wrong password was removed from the form
    EXPECT_TRUE(mira.sees("Enter your username or email and your password."));
    // Typed without choosing a field, so it also checks that the focus is on the password. The
    // complaint then moves on to the captcha, which shows that the name was kept and the password
    // arrived.
    mira.type(std::string(PASSWORD) + "\n"); // the password is typed next
    EXPECT_TRUE(mira.sees("Type the characters from the robot check picture."));

    logIn(mira, "mira", PASSWORD);
    EXPECT_TRUE(mira.seesNoMore("Welcome back"));
}

TEST_F(SignIn, SecondFactorIsSetUpAndThenRequired) {
    Standin::Id uid = service.addUser("mira", PASSWORD);
    Person mira(home, here());
    logIn(mira, "mira", PASSWORD);
    ASSERT_TRUE(mira.seesNoMore("Welcome back"));
    service.offerSecondFactor(uid);
    ASSERT_TRUE(mira.sees("Set up two-factor authentication"));
    std::this_thread::sleep_for(std::chrono::milliseconds(1600)); // the dialog opened unasked: time to read it
    mira.type(service.authenticator(uid) + "\n");
    ASSERT_TRUE(mira.sees("Recovery codes"));
    std::string spare;
    // Recognises a recovery code by its form: eleven characters with a hyphen after the fifth,
    // such as "abcde-fghij". The last one found is used further down in place of the
    // authenticator.
    for (const Seen& seen : mira.look())
        if (seen.text.size() == 11 && seen.text[5] == '-') spare = seen.text;
    mira.press("Done");
    mira.press("Close");

    // Ending the session from the service makes the client ask for the password again, and now for
    // the second factor as well.
    service.send(Pkt{"logged_out", {}});
    EXPECT_TRUE(mira.sees("You were signed out from another device."));
    logIn(mira, "mira", PASSWORD);
    ASSERT_TRUE(mira.sees("Two-factor authentication"));
    mira.type("000000\n");
    EXPECT_TRUE(mira.sees("That code isn't right."));
    mira.type(service.authenticator(uid) + "\n");
    EXPECT_TRUE(mira.seesNoMore("Two-factor authentication"));

    service.send(Pkt{"logged_out", {}});
    logIn(mira, "mira", PASSWORD);
    ASSERT_TRUE(mira.sees("Two-factor authentication"));
    mira.type(spare);
    mira.press("Verify");
    EXPECT_TRUE(mira.seesNoMore("Two-factor authentication"));
    // The session is saved again after signing in with a recovery code.
    EXPECT_TRUE(eventually([&] { return home.has("session.dat"); }));
}

TEST_F(SignIn, ServerIsTrustedByItsFingerprint) {
    const std::string pinned = "known_server.txt", ours = service.address() + " " + service.fingerprint();
    // Empties the list that the fixture has filled, so the service is unknown to this client.
    home.write(pinned, "");
    {
        Person mira(home, here());
        ASSERT_TRUE(mira.sees("Verify the server"));
        mira.press("Don't connect");
        ASSERT_TRUE(mira.sees("Getting things ready"));
        mira.press("Try again");
        ASSERT_TRUE(mira.sees("Verify the server"));
        std::string lines; // with eight bytes each
        // Builds the text as the dialog shows it. A fingerprint of 32 bytes has 95 characters with
        // its colons, so pieces start at 0, 24, 48 and 72, and the last has 23 characters because
        // no colon follows it.
        for (size_t i = 0; i < 96; i += 24) lines += (i ? " " : "") + service.fingerprint().substr(i, 24);
        EXPECT_TRUE(mira.find(lines));
        mira.press("Trust and connect");
        EXPECT_TRUE(mira.sees("Welcome back"));
    }
    // There is exactly one entry, so the refused attempt has left nothing behind.
    EXPECT_EQ(home.read(pinned), ours + "\n");

    // Now the service has a new certificate.
    const std::string old = service.fingerprint().starts_with("00") ? " 01:" : " 00:";
    home.write(pinned, service.address() + old + service.fingerprint().substr(3) + "\n");
    Person mira(home, here());
    mira.press("Reset server trust");
    ASSERT_TRUE(mira.sees("Only do this if the server owner told you"));
    mira.press("Reset");
    ASSERT_TRUE(mira.sees("Verify the server"));
    mira.press("Trust and connect");
    EXPECT_TRUE(mira.sees("Welcome back"));
    // The new entry has to replace the old one, not follow it.
    EXPECT_EQ(home.read(pinned), ours + "\n");
}

// A used captcha must not be sent again, because its refusal would show on the next screen.
TEST_F(SignIn, RepeatedEnterSendsOneRequest) {
    service.addUser("mira", PASSWORD);
    service.delay("login", 2000); // leaves time to see what the form says meanwhile
    Person mira(home, here());
    ASSERT_TRUE(mira.sees("Welcome back"));
    mira.fill("Username or email", "mira");
    mira.fill("Password", PASSWORD);
    readPicture(mira);
    // The answer takes two seconds, so the second and third Enter arrive while the first request
    // is still open.
    mira.hand.type("\n\n\n");
    EXPECT_TRUE(mira.sees("Signing in..."));
    EXPECT_TRUE(mira.seesNoMore("Welcome back"));
    EXPECT_EQ(service.heard("login").size(), 1u);
}

TEST_F(SignIn, NothingIsSentOrLostWithoutAConnection) {
    service.addUser("mira", PASSWORD);
    // Keeps the request open, so that the connection is lost while the form waits for an answer.
    service.ignore("login");
    Person mira(home, here());
    logIn(mira, "mira", PASSWORD);
    ASSERT_TRUE(mira.sees("Signing in..."));
    service.stop();
    ASSERT_TRUE(mira.seesNoMore("Signing in...")); // there will be no answer
    // With something in each field, the missing connection is what remains to be reported.
    mira.fill("Robot check", "x");
    mira.hand.type("\n");
    EXPECT_TRUE(mira.sees("Not connected to the server yet."));

    service.behave();
    service.start();
    ASSERT_TRUE(mira.sees("Connected to server", 40000));
    EXPECT_TRUE(eventually([&] { return mira.look().back().text.empty(); })); // belonged to the previous captcha
    readPicture(mira);
    // The name and the password are not typed again, so this succeeds only if the form has kept
    // them.
    mira.press("Log in");
    EXPECT_TRUE(mira.seesNoMore("Welcome back"));
}

TEST_F(SignIn, StaffCanSignInDuringMaintenance) {
    // Announces a state of the maintenance, with 3600 as the time until the service is back.
    auto tell = [this](const char* state) { service.send(Pkt{"maint", {}}.s("st", state).s("back", "3600")); };
    Person mira(home, here());
    ASSERT_TRUE(mira.sees("Welcome back"));
    tell("on");
    ASSERT_TRUE(mira.sees("Expected back"));
    mira.press("Staff member? Sign in");
    ASSERT_TRUE(mira.sees("Welcome back"));
    tell("on"); // maintenance doesn't interrupt a user who signs in
    tell("over");
    EXPECT_TRUE(mira.sees("Quorvel is back"));
    EXPECT_TRUE(mira.find("Welcome back"));

    tell("on");
    mira.press("Try again"); // nobody is signed in, so there is nothing to wait for
    EXPECT_TRUE(mira.sees("Welcome back"));
}

// In the smallest window the form doesn't fit, but Tab must still reach every field.
TEST_F(SignIn, TabReachesEveryField) {
    Person mira(home, here());
    ASSERT_TRUE(mira.sees("Welcome back"));
    mira.hand.resize(940, 640);
    ASSERT_TRUE(eventually([&] { return mira.hand.height() == 640; }));
    // Waits until the line at the bottom lies within the new height. Before that, the form may
    // still be laid out for the old size.
    EXPECT_TRUE(eventually([&] {
        Seen state = mira.find("Connected to server");
        return state && state.bottom < 640;
    }));
    mira.press("Register");
    ASSERT_TRUE(mira.sees("Create an account"));
    // One text for each field from top to bottom. The Tab after the fifth leads back to the first
    // field.
    const std::vector<std::string> texts = {ADDRESS, "mira", "Aa1!aaaa", "Aa1!aaaa", "picture"};
    for (const std::string& text : texts) mira.type(text + "\t");
    std::vector<Seen> fields;
    EXPECT_TRUE(eventually([&] {
        fields.clear();
        for (const Seen& seen : mira.look())
            if (seen.field) fields.push_back(seen);
        // With "picture" in the last of five fields, each Tab has moved on by exactly one field.
        return fields.size() == 5 && fields[4].text == "picture";
    })) << mira.allTexts();
    EXPECT_EQ(fields[0].text, ADDRESS);
    EXPECT_EQ(fields[1].text, "mira");
    // After the last field comes the first one again, and the form scrolls to it. The error shows at the other end.
    EXPECT_TRUE(eventually([&] { return mira.find("Create an account").top > 0; }));
    mira.type("nowhere\n");
    // The message must also lie inside the window, because the user would not see a problem that
    // is reported below its edge.
    EXPECT_TRUE(eventually([&] {
        Seen problem = mira.find("Enter a valid email address.");
        return problem && problem.bottom < 640;
    }));
}
