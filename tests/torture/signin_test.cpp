// The forms before the main screen.
#include "torture/errand.h"

#include "app/roof.h"
#include "auth/screens.h"
#include "store/screen.h"

namespace {

const char* const STRONG = "Blue-Kettle-42";

struct SignIn : Torture {
    void show(Scr screen) {
        g_net.send(Pkt("logout"));
        signedOut(L"");
        goScreen(screen);
        settle();
        frame();
    }
    // Solves the captcha and sends the form. Each connection has a captcha of its own.
    std::function<void()> solvesAndSends() {
        return [this] {
            fill(FIELD_CAPTCHA, "seen");
            key(VK_RETURN);
        };
    }
    void fillRegistration() {
        show(Scr::Register);
        write(FIELD_REG_EMAIL, "new-" + name + "@example.test");
        write(FIELD_REG_NAME, "new_" + name);
        write(FIELD_REG_PASSWORD, STRONG);
        write(FIELD_REG_PASSWORD2, STRONG);
        g_regAge = g_regTos = true;
    }
    void askForReset() {
        g_forgotStage = 0;
        show(Scr::ResetPassword);
        write(FIELD_FORGOT_EMAIL, name + "@example.test");
    }
};

} // namespace

TEST_F(SignIn, UserIsSignedIn) {
    run({[&] {
             show(Scr::SignIn);
             write(FIELD_LOGIN, name);
             write(FIELD_LOGIN_PASSWORD, "password");
         },
         solvesAndSends(), [&] { return g_scr == Scr::Main && g_selChan == cid; }, "login"});
}

TEST_F(SignIn, RegistrationReachesTheEmailCode) {
    run({[&] { fillRegistration(); }, solvesAndSends(), [&] { return g_scr == Scr::VerifyEmail; }, "register"});
}

// If the answer is lost, the account exists and the code is used up: the service asks to sign in.
TEST_F(SignIn, EmailAddressIsVerified) {
    run({[&] {
             fillRegistration();
             solvesAndSends()();
             settle();
             write(FIELD_VERIFY_CODE, service.code("new-" + name + "@example.test"));
         },
         presses("Verify email"),
         [&] { return service.user("new_" + name) && (g_scr == Scr::Main || g_scr == Scr::SignIn); }, "verify_email"});
}

TEST_F(SignIn, ResetCodeIsSent) {
    run({[&] { askForReset(); }, presses("Send code"), [&] { return shows("Set new password"); }, "pw_reset_begin"});
}

TEST_F(SignIn, NewPasswordIsSet) {
    run({[&] {
             askForReset();
             submit("Send code");
             write(FIELD_FORGOT_CODE, service.code(name + "@example.test"));
             write(FIELD_FORGOT_PASSWORD, STRONG);
             write(FIELD_FORGOT_PASSWORD2, STRONG);
         },
         presses("Set new password"),
         [&] { return g_scr == Scr::SignIn || (inDoubt() && !service.heard("pw_reset").empty()); }, "pw_reset"});
}
