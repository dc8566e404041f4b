// What ends the waiting for a request: `modals/asked` looks it up here.
//
// "ok", "error" and "code_sent" name their request in "ctx", and one that gets no other answer needs no line. Each
// other request does: without it, whoever waits for its answer is free only after ten seconds.
#pragma once
#include <string_view>

enum RequestTrait {
    LOOKS_UP = 1,    // changes nothing: may be repeated once it is answered; a nameless refusal is rather for others
    EACH_COUNTS = 2, // two in a row are two; of any other request the second one is a double click, and is not sent
};

struct RequestRow {
    std::string_view type;
    std::string_view answers = "ok"; // any of these; none need come when it is empty
    int traits = 0;
};

// clang-format off
inline constexpr RequestRow REQUESTS[] = {
    {"hello",          ""},
    {"ping",           ""},
    {"sack",           ""},
    {"crash_report",   ""},
    {"logout",         ""},
    {"presence",       ""},
    {"typing",         ""},
    {"ack",            ""},
    {"react",          ""},
    {"pin",            ""},
    {"msg_delete",     ""},
    {"file_get",       ""},
    {"gif_get",        ""},
    {"upload_abort",   ""},
    {"notice_seen",    ""},
    {"guild_order",    ""},
    {"voice_state",    ""},
    {"voice_leave",    ""},
    {"call_decline",   ""},
    {"stream_stop",    ""},

    {"captcha_new",    "captcha",      LOOKS_UP},
    {"username_check", "uname",        LOOKS_UP},
    {"history",        "history",      LOOKS_UP},
    {"pins_get",       "pins",         LOOKS_UP},
    {"msg_search",     "search",       LOOKS_UP},
    {"gif_search",     "gifs",         LOOKS_UP},
    {"profile_get",    "profile",      LOOKS_UP},
    {"reports_mine",   "reports_mine", LOOKS_UP},
    {"invite_info",    "invite_info",  LOOKS_UP},
    {"invites_get",    "invites",      LOOKS_UP},
    {"bans_get",       "bans",         LOOKS_UP},
    {"audit_get",      "audit",        LOOKS_UP},
    {"export_get",     "export_data",  LOOKS_UP},
    {"pl_server",      "pl_server",    LOOKS_UP},
    {"pl_library",     "pl_library",   LOOKS_UP},
    {"pl_mine",        "pl_mine",      LOOKS_UP},
    {"pl_logs",        "pl_logs",      LOOKS_UP},
    {"pl_cmds",        "pl_cmds",      LOOKS_UP},
    {"pl_check",       "pl_checked",   LOOKS_UP | EACH_COUNTS}, // the plugin maker counts its answers
    {"pl_test",        "pl_tested",    LOOKS_UP | EACH_COUNTS},

    {"resume",         "auth_ok ready acct_suspended"},
    {"login",          "auth_ok ready acct_suspended need_2fa need_verify"},
    {"login2fa",       "auth_ok ready acct_suspended"},
    {"register",       "auth_ok ready acct_suspended need_verify"},
    {"verify_email",   "auth_ok ready acct_suspended"},
    {"totp_begin",     "totp_setup"},
    {"totp_enable",    "totp_on"},
    {"totp_disable",   "totp_off"},
    {"account_delete", "account_deleted"},
    {"action_code",    "action_code"},
    {"ad_start",       "ad"},
    {"ad_finish",      "ad_done ad_captcha"},
    {"report",         "report_ok"},
    {"invite_create",  "invite"},
    {"upload_begin",   "upload_ready"},
    {"upload_chunk",   "upload_ack"},
    {"msg_edit",       "msg_update"},
    {"msg_send",       "msg",          EACH_COUNTS}, // two equal texts are two
    {"pl_save",        "pl_saved",     EACH_COUNTS},
    {"voice_join",     "voice_ok",     EACH_COUNTS}, // one leaves a call or a screen, and returns
    {"stream_start",   "ok",           EACH_COUNTS},
    {"stream_watch",   "ok",           EACH_COUNTS},
    {"channel_move",   "ok",           EACH_COUNTS}, // by several steps
    {"role_move",      "ok",           EACH_COUNTS},
};
// clang-format on
