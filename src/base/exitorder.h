// The global objects whose order matters at exit. Each is defined in its owner's file, with [[gnu::init_priority]].
//
// They are constructed in this order, before all other globals, and destroyed in the opposite one, after all others. So
// each stands below those that it uses: the connection outlives everything that may still hold a packet, and objects
// that keep callbacks or pictures are destroyed before what these refer to. By then shutDown() has ended all threads.
#pragma once

enum ExitOrder : int {
    FIRST_GLOBAL = 1000,
    CONNECTION,
    WINDOWS, // g_mainCtx, g_f, g_brushes
    HISTORY,
    SOUND,
    SOUND_ROUTES, // g_udpv, g_caster
    UPLOADS,      // g_pending, g_up, g_small
    PICTURES,     // g_crop, g_dl
    POPUPS,
    DIALOGS, // g_mo, g_moStack
    DRAFTS,
    PICTURE_CACHES, // g_emojiCache, g_anim, g_gifs
    CALLBACKS,      // g_late
    FORMS,          // g_cap, g_ad
    RECORDER,
};
