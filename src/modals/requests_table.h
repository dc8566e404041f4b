// Which answers belong to which request. Used by modals/requests.cpp.
//
// "ok", "error" and "code_sent" name their request in "ctx", so a request that gets only those needs no row. Others
// do: without the row, a dialog that waits for the answer is blocked for ten seconds.
#pragma once
#include <string_view>

enum RequestTrait {
    LOOKS_UP = 1,    // changes nothing, so it may be repeated as soon as it is answered
    EACH_COUNTS = 2, // two quick clicks are two requests; for all others the second click is ignored
    IN_ORDER = 4,    // an answer is for the oldest request, even after ten seconds: it doesn't say which one it is for
};

struct RequestRow {
    std::string_view type;
    std::string_view answers = "ok"; // any one of these packets; empty if the service need not answer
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
    {"pl_check",       "pl_checked",   LOOKS_UP | EACH_COUNTS | IN_ORDER},
    {"pl_test",        "pl_tested",    LOOKS_UP | EACH_COUNTS | IN_ORDER},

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
    {"msg_send",       "msg",          EACH_COUNTS}, // the same text may be meant twice
    {"pl_save",        "pl_saved",     EACH_COUNTS | IN_ORDER},
    {"voice_join",     "voice_ok",     EACH_COUNTS}, // the user may leave and come back
    {"stream_start",   "ok",           EACH_COUNTS},
    {"stream_watch",   "ok",           EACH_COUNTS},
    {"channel_move",   "ok",           EACH_COUNTS}, // one step for each click
    {"role_move",      "ok",           EACH_COUNTS},
};
// clang-format on
