// The start screens in the states that users meet.
#include <ctime>

#include "auth/captcha.h"
#include "auth/screens.h"
#include "gallery/pages.h"
#include "modals/asked.h"
#include "net/session.h"
#include "requests.h"
#include "store/account.h"
#include "store/screen.h"
#include "ui/ui.h"

namespace {

// Far longer than an ordinary address. Two states put it into the login field and the registration
// field to show how a field draws text of that length.
const wchar_t* const LONG_MAIL = L"maximiliane.von.der-heydenreich-lindemann+quorvel-account@post.harbour-town.example";

// Resets everything to a fresh start, connected, with a captcha.
void fresh(Scr scr) {
    // All states share these globals, so whatever a state may change has to be set back here.
    // Otherwise an error text or a ticked box would turn up in the pages painted after it.
    g_scr = scr;
    g_scrTick = ptick() - 10000; // its opening animation is over
    g_net.state = NET_UP;
    g_net.hold = false;
    g_net.setStatus("");
    g_formErr.clear();
    g_formInfo.clear();
    g_busy = false;
    g_regAge = g_regTos = false;
    g_unameOk = g_forgotStage = 0;
    g_mailOn = true;
    g_mt = {};
    // Painting runs this again and again, so the picture is made only when there is none. The
    // state that drops it gets a new one here before its next frame, and so does the state after
    // it.
    if (!g_cap.pic) g_cap.pic.reset(bitmapFromBytes(standin::captchaPicture("KV7RP")));
    g_verifyEmail = g_forgotEmail = "mira@example.test";
}

// One screen to show. The rows below are aggregates, so the order of these fields matters, and a
// row may leave out the last ones to get their defaults.
struct State {
    const char* name;
    Scr scr;
    // Runs right after fresh(), so it only has to name what differs from a fresh start. It may be
    // empty, and it must give the same result however often it is called.
    std::function<void()> set; // sets the state; called before each frame
    std::vector<std::pair<int, const wchar_t*>> texts;
    // The slot of the field that gets the focus. With -1 the main window gets it, so that no field
    // has it.
    int focus = -1;
    // In pixels from the top. "register-filled" gives 10000, far more than the height of either
    // window, to ask for the end of the form.
    float scroll = 0;
};

// Built at the first call and kept until the program ends, so the references handed out stay
// valid.
const std::vector<State>& states() {
    static const std::vector<State> all = {
        {"loading", Scr::Loading, {}, {}},
        {"loading-trouble",
         Scr::Loading,
         [] {
             g_net.state = NET_DOWN;
             g_net.setStatus("Secure connection failed (web: no answer, 47555: server identity not verified, 443: no "
                             "answer). Retrying...");
         },
         {}},
        {"trust",
         Scr::Loading,
         [] {
             g_net.state = NET_DOWN;
             g_net.hold = true;
             g_net.setStatus("Secure connection failed (47555: server identity not verified).");
         },
         {}},
        {"maintenance", Scr::Maintenance, [] { g_mt.backAt = time(nullptr) + 5400; }, {}},
        {"maintenance-told",
         Scr::Maintenance,
         [] {
             g_mt.title = L"We are moving Quorvel to new machines in the harbour, and it takes a whole night";
             g_mt.text = L"Messages that you wrote are safe. Voice, uploads and everything else come back together as "
                         L"soon as the last of them runs.\nThank you for your patience.";
             // 40 hours ahead, which is more than a day. It is computed anew before each frame, so
             // the time left doesn't shrink while the page is shown.
             g_mt.backAt = time(nullptr) + 40 * 3600;
         },
         {}},
        {"signin", Scr::SignIn, {}, {}, FIELD_LOGIN},
        {"signin-refused",
         Scr::SignIn,
         [] { g_formErr = L"Wrong username or password."; },
         {{FIELD_LOGIN, L"mira"}, {FIELD_LOGIN_PASSWORD, L"not this one"}},
         FIELD_CAPTCHA},
        {"signin-busy",
         Scr::SignIn,
         [] {
             noteRequest(Pkt("login"));
             g_busy = true;
         },
         {{FIELD_LOGIN, LONG_MAIL},
          {FIELD_LOGIN_PASSWORD, L"a password that is longer than the whole field is wide"},
          {FIELD_CAPTCHA, L"KV7RP"}}},
        {"signin-offline",
         Scr::SignIn,
         [] {
             // fresh() has just made sure that there is a picture, so it has to be dropped again
             // for each frame.
             g_cap.pic.reset();
             g_net.state = NET_DOWN;
             g_net.setStatus("Connection lost. Reconnecting...");
             g_formErr = L"Not connected to the server yet.";
         },
         {}},
        {"signin-told",
         Scr::SignIn,
         [] { g_formInfo = L"Your password was changed. You can sign in now."; },
         {},
         FIELD_LOGIN},
        {"register", Scr::Register, {}, {}, FIELD_REG_EMAIL},
        {"register-filled",
         Scr::Register,
         [] {
             // 1 goes with a name that can be had, 2 with one that is refused; fresh() puts it
             // back to 0, which means no answer yet.
             g_unameOk = 1;
             g_unameMsg = L"Available";
             g_regAge = g_regTos = true;
         },
         {{FIELD_REG_EMAIL, L"mira@example.test"},
          {FIELD_REG_NAME, L"mira"},
          {FIELD_REG_PASSWORD, L"Tidal-harbour 27"},
          {FIELD_REG_PASSWORD2, L"Tidal-harbour 27"},
          {FIELD_CAPTCHA, L"KV7RP"}},
         -1,
         10000},
        {"register-refused",
         Scr::Register,
         [] {
             g_unameOk = 2;
             g_unameMsg = L"That name is taken";
             g_formErr = L"Username: 2-32 characters, letters, numbers, _ and . only.";
         },
         {{FIELD_REG_EMAIL, LONG_MAIL},
          {FIELD_REG_NAME, L"mira-k"},
          {FIELD_REG_PASSWORD, L"mira2"},
          {FIELD_REG_PASSWORD2, L"mira"}},
         FIELD_REG_PASSWORD2},
        {"code", Scr::TwoFactor, {}, {}, FIELD_LOGIN_CODE},
        {"code-refused",
         Scr::TwoFactor,
         [] { g_formErr = L"That code isn't right."; },
         {{FIELD_LOGIN_CODE, L"482913"}},
         FIELD_LOGIN_CODE},
        {"verify",
         Scr::VerifyEmail,
         [] { g_formInfo = L"We sent a 6-digit code to mira@example.test."; },
         {},
         FIELD_VERIFY_CODE},
        {"verify-long",
         Scr::VerifyEmail,
         [] {
             // 150 letters and the 13 characters of the domain make 163 characters without a
             // space, so there is no ordinary place to break the line.
             g_verifyEmail = std::string(150, 'm') + "@example.test";
             g_formErr = L"Enter the 6-digit code from the email.";
         },
         {{FIELD_VERIFY_CODE, L"4829"}}},
        {"reset", Scr::ResetPassword, {}, {}, FIELD_FORGOT_EMAIL},
        {"reset-code",
         Scr::ResetPassword,
         [] {
             // The second step, in which the code and the new password are entered. The plain
             // "reset" state stays at 0 and asks for the address.
             g_forgotStage = 1;
             g_formInfo = L"If mira@example.test belongs to an account, a code is on its way. Check spam too.";
         },
         {{FIELD_FORGOT_CODE, L"482913"}, {FIELD_FORGOT_PASSWORD, L"Tidal-27"}, {FIELD_FORGOT_PASSWORD2, L"Tidal"}},
         FIELD_FORGOT_PASSWORD2},
    };
    return all;
}

// Makes one page from a state. Both functions hold their own copy of the state, so they don't
// depend on the reference that was passed.
GalleryPage pageOf(const State& state, const char* size, int w, int h) {
    // The order matters: fresh() would undo what set() does, and the scroll position must be known
    // before the screen is painted.
    auto paint = [state] {
        fresh(state.scr);
        if (state.set) state.set();
        // Position and target get the same value, so no movement is left that would make the
        // picture depend on the time.
        g_scroll[SCROLL_START] = g_scrollTo[SCROLL_START] = state.scroll;
        paintAuth();
        drawScrollbars(true);
    };
    // Fields are shared by all pages, so texts of the page before are removed first. The loop
    // includes FIELD_CAPTCHA itself and leaves out FIELD_TERMS.
    auto after = [state] {
        for (int slot = 0; slot < FIELD_CAPTCHA + 1; slot++)
            if (slot != FIELD_TERMS) fset(slot, L"");
        for (auto& [slot, text] : state.texts) fset(slot, text);
        SetFocus(state.focus < 0 ? g_hwnd : g_f[state.focus].hwnd);
    };
    // For example "start-signin" for the large window and "start-signin-small" for the small one.
    return {std::string("start-") + state.name + size, paint, after, w, h};
}

} // namespace

// Gives two pages for each state, one after the other: a roomy window, and one so small that long
// forms have to scroll.
std::vector<GalleryPage> startPages() {
    std::vector<GalleryPage> pages;
    for (const State& state : states()) {
        pages.push_back(pageOf(state, "", 1320, 840));
        pages.push_back(pageOf(state, "-small", 870, 472));
    }
    return pages;
}
