#include "app/screen.h"

#include "auth/captcha.h"
#include "auth/screens.h"
#include "ui/ui.h"

static int firstField(Scr scr) {
    switch (scr) {
    case Scr::SignIn: return FIELD_LOGIN;
    case Scr::Register: return FIELD_REG_EMAIL;
    case Scr::TwoFactor: return FIELD_LOGIN_CODE;
    case Scr::VerifyEmail: return FIELD_VERIFY_CODE;
    case Scr::ResetPassword: return FIELD_FORGOT_EMAIL + g_forgotStage;
    default: return -1;
    }
}

void goScreen(Scr scr) {
    if (scr != g_scr) {
        g_scr = scr;
        g_scrTick = ptick();
        g_formErr.clear();
        g_formInfo.clear();
        g_busy = false;
        g_scroll[SCROLL_START] = g_scrollTo[SCROLL_START] = 0;
        startAnim();
        if (scr == Scr::SignIn || scr == Scr::Register) requestCaptcha();
    }
    g_focusField = firstField(scr);
    repaint();
}
