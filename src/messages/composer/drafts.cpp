#include "messages/composer/drafts.h"

#include <optional>

#include "base/text.h"
#include "messages/composer/content.h"
#include "messages/composer/recorder.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/view/menu.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "modals/stack.h"
#include "store/chanrefs.h"
#include "store/pages.h"
#include "store/plain.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/nextframe.h"
#include "ui/people.h"
#include "ui/ui.h"
#include "ui/writing.h"

bool g_givingBack = false;
unsigned g_typedAt = 0;
std::map<long long, std::wstring> g_cardTexts;

struct DraftText : Text {
    bool cameBack = false;      // was sent, but not posted
    bool maybePosted = false;   // was returned because nobody knows whether it was posted
    bool interrupted = false;   // by an edit or another channel: comes back after that
    bool asksToReplace = false; // an edit whose message has got other words: a dialog will ask whether to replace them
    bool toldStranded = false;  // its message or channel is gone, and the user has been told
    DWORD caret = 0x7FFFFFFF;   // position in the composer; this is the end
};
static std::deque<DraftText> g_unsent;
static long long g_composerCid = 0; // the channel to which the composer's text belongs

// Unsent texts of accounts that are signed out, by account id.
struct Unsent {
    std::deque<DraftText> drafts;
    std::deque<Text> outbox;
    std::map<long long, std::wstring> cards;
};
static std::map<long long, Unsent> g_signedOut;
static bool g_restored = false; // the account has signed in again: what it saved on the disk is still in memory

static std::set<long long> g_returnedTo; // channels that the next notice will name
static bool g_perhapsPosted = false;

static const long long MY_LAST = -1; // stands for the id of my last message while g_editsLast waits for it

// Returned texts stand first, in the order of their return; then the others, the newest first.
static void keepDraft(std::deque<DraftText>& drafts, DraftText draft) {
    drafts.insert(std::ranges::find(drafts, false, &DraftText::cameBack), std::move(draft));
}

static void forAllUnsent(const std::function<void(Text&)>& act) {
    std::ranges::for_each(g_outbox, act);
    std::ranges::for_each(g_unsent, act);
}

void unsentSignedOut() {
    if (g_up.active) g_outbox.push_back(endUpload());
    parkComposer();
    g_composerCid = 0;
    g_restored = g_perhapsPosted = false;
    g_returnedTo.clear(); // otherwise the next account would get the notice
    Unsent mine{std::exchange(g_unsent, {}), std::exchange(g_outbox, {}), std::exchange(g_cardTexts, {})};
    if (g_me.id && !(mine.drafts.empty() && mine.outbox.empty() && mine.cards.empty()))
        g_signedOut[g_me.id] = std::move(mine);
}

// Texts for a person without a conversation get the id of the conversation, if there is one by now.
static void findConversations() {
    forAllUnsent([](Text& t) {
        if (t.cid < 0) t.cid = conversationFor(-t.cid);
    });
}

bool conversationGotId(long long cid) {
    const long long temporaryId = lastingId(cid);
    for (long long* place : {&g_selChan, &g_composerCid, &g_up.text.cid, &g_vrecCid, &g_pinsCid, &g_searchCid})
        if (*place == temporaryId) *place = cid;
    forAllUnsent([=](Text& t) {
        if (t.cid == temporaryId) {
            t.cid = cid;
            t.newestBefore = newestIn(cid);
        }
    });
    g_chan.erase(temporaryId);
    return g_channels.erase(temporaryId);
}

void redirectEdits(const Text& text, long long mid) {
    if (g_editing == text.id) g_editing = mid;
    for (Text& t : g_unsent)
        if (t.editing == text.id) t.editing = mid;
}

void unsentSignedIn() {
    auto mine = g_signedOut.extract(g_me.id);
    if (!mine) return;
    g_restored = true;
    g_unsent = std::move(mine.mapped().drafts);
    g_outbox = std::move(mine.mapped().outbox);
    g_cardTexts = std::move(mine.mapped().cards);
    findConversations();
}

// ---- the composer ----

// Returns what the composer holds as a draft. Nothing if it is empty or an edit without a change.
static std::optional<DraftText> composerDraft() {
    DraftText t{{.cid = g_composerCid, .content = composerContent(), .replyTo = g_replyTo}};
    t.editing = g_editsLast ? MY_LAST : g_editing;
    if (t.editing) t.oldContent = g_editBegan;
    t.files = g_pending;
    SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_GETSEL, 0, LPARAM(&t.caret));
    const bool unchanged = g_editing && t.files.empty() && t.content == t.oldContent;
    if (!t.cid || unchanged || (t.content.empty() && t.files.empty() && !t.replyTo)) return {};
    return t;
}

// An edit that is interrupted within its channel doesn't come back by itself.
void parkComposer(bool leaves) {
    if (auto t = composerDraft()) {
        t->interrupted = leaves || !t->editing;
        keepDraft(g_unsent, std::move(*t));
    }
    g_replyTo = g_editing = 0;
    g_editsLast = false;
    g_pending.clear();
    if (!ftext(FIELD_COMPOSER).empty()) fset(FIELD_COMPOSER, L"");
    // Otherwise Undo would bring a text that was erased here into the next conversation.
    SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_EMPTYUNDOBUFFER, 0, 0);
}

static void moveToComposer(std::deque<DraftText>::iterator place) {
    DraftText t = std::move(*place);
    g_unsent.erase(place);
    g_givingBack = true;
    showContent(W(t.content));
    g_givingBack = false;
    SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_SETSEL, t.caret, LPARAM(t.caret));
    for (PendingFile& f : t.files)
        if (lookAtFile(f)) g_pending.push_back(std::move(f));
    g_editBegan = t.oldContent;
    g_replyTo = t.replyTo;
    g_editsLast = t.editing == MY_LAST;
    g_editing = g_editsLast ? 0 : t.editing;
    if (g_editsLast) editLastOwn(); // requests the message again, or begins the edit
    repaint();
}

bool resumeText(long long id) {
    const auto text = std::ranges::find_if(g_unsent, [=](const DraftText& t) {
        const bool isMeant = id ? t.editing == id || t.id == id : t.editing && t.interrupted;
        return isMeant && !t.messageDeleted && t.cid == g_composerCid;
    });
    if (text == g_unsent.end()) return false;
    moveToComposer(text);
    return true;
}

// While files are uploaded, the upload's bar takes the place of a draft's files.
static bool waitsForUpload(const Text& t) { return !t.files.empty() && g_up.active && g_up.text.cid == t.cid; }

void resumeInstead(long long id) {
    const auto text = std::ranges::find(g_unsent, id, &Text::id);
    if (text == g_unsent.end() || (waitsForUpload(*text) && uploadRuns())) return;
    parkComposer();
    resumeText(id);
}

bool resumeLastSent() {
    const auto isLast = [](const DraftText& t) {
        // If I have posted something since, Up edits that instead.
        const auto isNewer = [&](const Msg& m) { return isMine(m) && m.mid > t.newestBefore; };
        return t.cameBack && !t.editing && t.cid == g_composerCid &&
               std::ranges::none_of(chanStateOf(t.cid).msgs, isNewer);
    };
    const auto last = std::ranges::find_if(g_unsent.rbegin(), g_unsent.rend(), isLast);
    if (last == g_unsent.rend()) return false;
    resumeInstead(last->id);
    return true;
}

void letEditsWait(long long cid) {
    if (cid == g_composerCid && g_editing) parkComposer();
    for (DraftText& t : g_unsent)
        if (t.editing && t.cid == cid) t.interrupted = false;
}

void composerFollows() {
    if (g_composerCid == g_selChan) return;
    // Menus, pickers and searches were for the old channel, unless they belong to a dialog.
    if (g_mo.kind == Mo::None) closeOverlays(OV_ANCHORED);
    leaveVoiceMessage();
    parkComposer(true);
    const bool openedByProgram = g_composerCid && !g_channels.count(g_composerCid); // the old one is gone
    g_composerCid = g_selChan;
    if (openedByProgram || !resumeText()) giveDraftBack(g_composerCid, Moment::ChannelOpened);
}

static bool isComposerFree() {
    return !g_editing && !g_editsLast && !g_replyTo && g_pending.empty() && !g_vrecActive &&
           ftext(FIELD_COMPOSER).empty();
}

void giveDraftBack(long long cid, Moment now) {
    const unsigned PAUSE_MS = 1000;
    if (!isComposerFree()) return;
    const auto draft = std::ranges::find_if(g_unsent, [=](const DraftText& t) {
        const bool isDue = !t.editing && !t.cameBack && (t.interrupted || now != Moment::EditEnd);
        return isDue && t.cid == cid && !waitsForUpload(t);
    });
    if (draft == g_unsent.end()) return;
    if (now == Moment::Pause) {
        const unsigned quiet = GetTickCount() - g_typedAt;
        if (quiet < PAUSE_MS) return frameIn(PAUSE_MS - quiet);
        draft->caret = 0x7FFFFFFF; // at the end, where the user expects to go on typing
    }
    moveToComposer(draft);
}

bool hasBegunText() { return typedInto(FIELD_COMPOSER) || !g_pending.empty() || g_vrecActive; }

// ---- texts that were not posted ----

// Moves the words of a begun edit of this text into it. A draft with files stays: `newContent` has no place for them.
static void takeUnfinishedEdit(Text& text, std::deque<DraftText>& drafts) {
    const auto unfinished = std::ranges::find(drafts, text.id, &Text::editing);
    if (unfinished == drafts.end() || !unfinished->files.empty()) return;
    text.newContent = unfinished->content;
    text.isGif = false;
    drafts.erase(unfinished);
}

// True for a later edit of the same message that was begun with the words of this text: it contains them already.
static bool isBasedOn(const Text& text, long long editing, const std::string& begunWith) {
    return editing && editing == text.editing && begunWith == text.content;
}

static Text* editBasedOn(const Text& text) {
    Text* found = nullptr;
    forAllUnsent([&](Text& t) {
        if (!found && isBasedOn(text, t.editing, t.oldContent)) found = &t;
    });
    return found;
}

// Decides whether the next notice names the text's channel.
static void noteReturned(long long cid, Returned why) {
    const bool isTold = why == Returned::Silently || why == Returned::NeverSent; // by another notice
    // A user who has cancelled the text or seen its refusal only needs to know where it is, if another channel is open.
    if (why == Returned::NotSent || why == Returned::Perhaps || (!isTold && cid != g_selChan)) g_returnedTo.insert(cid);
    g_perhapsPosted |= why == Returned::Perhaps;
}

static void tellGifReturned(Returned why) {
    if (why != Returned::Refused) toast(L"Your GIF wasn't sent", L"Please pick it again.", AMBER, Ic::Info, 4500);
}

static void keepReturned(Text text, Returned why) {
    // If the channel is gone, the answer never comes.
    const bool maybePosted = why == Returned::Perhaps || (why == Returned::Silently && text.state != Text::QUEUED);
    text.fids.clear();
    text.state = Text::QUEUED;
    text.inDoubt = false;
    const long long id = text.id;
    keepDraft(g_unsent, {std::move(text), why != Returned::NeverSent, maybePosted});
    if (why == Returned::Cancelled && isComposerFree()) resumeText(id);
}

void returnToDrafts(Text text, Returned why) {
    if (Text* later = editBasedOn(text)) {
        later->oldContent = text.oldContent; // which is what the message really says
        return;
    }
    if (text.id == g_editing || isBasedOn(text, g_editing, g_editBegan)) { // the composer shows the words already
        redirectEdits(text, 0);
        noteReturned(text.cid, why);
        g_editBegan = text.oldContent;
        g_replyTo = text.replyTo;
        std::ranges::move(text.files, std::back_inserter(g_pending));
        return;
    }
    takeUnfinishedEdit(text, g_unsent);
    redirectEdits(text, 0);
    if (text.newContent) text.content = *std::exchange(text.newContent, {});
    if (text.content.empty() && text.files.empty()) return; // the user has emptied it
    if (text.isGif) return tellGifReturned(why);            // its address would be of no use as a draft
    noteReturned(text.cid, why);
    keepReturned(std::move(text), why);
}

static bool waitsAsDraft(long long cid) {
    return std::ranges::count(g_unsent, cid, &Text::cid) || (cid == g_composerCid && composerDraft());
}

// Names the channels, because the user may have opened another one since.
void tellReturned() {
    const std::set<long long> places = std::exchange(g_returnedTo, {});
    const bool perhaps = std::exchange(g_perhapsPosted, false);
    if (places.empty()) return;
    std::wstring names;
    for (long long cid : places) {
        const Channel& c = channelOf(cid);
        names += names.empty() ? L"" : L", ";
        names += c.kind == CH_DM ? isolated(wname(c.peer)) + L"'s conversation" : L"#" + isolated(W(c.name));
    }
    const std::wstring text =
        (places.size() > 1 ? L"Your messages are saved as drafts in " : L"Your message is saved as a draft in ") +
        names + L".";
    toast(L"Not sent", perhaps ? text + L" It may have been posted." : text, AMBER, Ic::Info, 4500,
          [places] { return std::ranges::any_of(places, waitsAsDraft); });
    repaint();
}

std::wstring whatWaits(long long cid, long long& first) {
    constexpr long long A_WHILE_MS = 2000;
    std::wstring line, lastTitle;
    const auto add = [&](const std::wstring& title, const Text& t) {
        const std::wstring words = W(plainPreview(t.newContent.value_or(t.content)));
        line += title == lastTitle ? L"  \u00B7  " : (line.empty() ? L"" : L"      ") + title;
        line += isolated(words.empty() && !t.files.empty() ? t.files[0].name : words);
        lastTitle = title;
    };
    for (const DraftText& t : g_unsent) {
        if (t.cid != cid || !(t.cameBack || t.editing) || t.messageDeleted) continue;
        if (!first) first = t.id;
        add(t.maybePosted ? L"Maybe not sent: " : L"Not sent: ", t);
    }
    for (const Text& t : g_outbox) {
        if (t.cid != cid || (isAnswered(t) && !t.newContent)) continue;
        const long long left = t.nonce + A_WHILE_MS - nowMs();
        if (left > 0) frameIn(unsigned(left) + 1);
        else add(L"Not posted yet: ", t);
    }
    return line;
}

void discardText(long long id) {
    std::erase_if(g_unsent, [=](const DraftText& t) { return t.id == id; });
}

void tellNoReply() { toast(L"No longer a reply", L"The message you replied to was deleted.", AMBER, Ic::Info, 4500); }

void messageIsGone(long long mid) {
    if (!mid) return;
    if (mid == g_editing) parkComposer();
    bool answered = g_replyTo == mid;
    if (answered) g_replyTo = 0;
    const auto detach = [&](Text& t) {
        t.messageDeleted |= t.editing == mid;
        if (t.replyTo != mid || t.state != Text::QUEUED) return; // else the service decides about the reply
        t.replyTo = 0;
        answered = true;
    };
    forAllUnsent(detach);
    detach(g_up.text);
    if (answered) tellNoReply();
}

void askToReplace(const std::string& content) {
    DraftText edit{{.cid = g_composerCid, .content = content, .editing = g_editing, .oldContent = g_editBegan}};
    edit.asksToReplace = true;
    keepDraft(g_unsent, std::move(edit));
    g_wroteAt = GetTickCount(); // counts as typing: the dialog waits, as the user may go on with the next message
}

static void replaceMessage(long long id, const std::string& replaced) {
    const auto edit = std::ranges::find(g_unsent, id, &Text::id);
    if (edit == g_unsent.end()) return;
    Text text = std::move(*edit);
    g_unsent.erase(edit);
    text.oldContent = replaced;
    post(std::move(text));
}

// Asks only when the user isn't typing: the dialog would take the next keys.
static void askWhatToReplace() {
    const auto edit =
        std::ranges::find_if(g_unsent, [](const DraftText& t) { return t.asksToReplace && findMsg(t.editing); });
    if (edit == g_unsent.end()) return;
    if (mayBeWriting()) return frameIn(SENTENCE_MS);
    edit->asksToReplace = false;
    const std::string now = findMsg(edit->editing)->content;
    confirmBox(L"Replace the message?", L"It was edited in the meantime and now says:\n\n" + W(plainPreview(now)),
               L"Replace", false, false, [id = edit->id, now] {
                   closeModal();
                   replaceMessage(id, now);
               });
}

// Offers to copy the text: in another channel's composer the next Enter would send it to the wrong people. It also
// stays a draft, because a channel that was only hidden may come back.
void offerStranded() {
    const size_t SHOWN = 160; // characters
    askWhatToReplace();
    if (g_mo.kind != Mo::None) return;
    std::wstring text, why;
    for (DraftText& t : g_unsent) {
        const bool gone = t.cid && !g_channels.count(t.cid);
        const ChanState& chan = chanStateOf(t.cid); // loaded again, it lacks what was deleted while I was offline
        t.messageDeleted |= t.editing > 0 && !chan.renewBefore && coversMessage(chan, t.editing) &&
                            !std::ranges::binary_search(chan.msgs, t.editing, {}, &Msg::mid);
        if (t.toldStranded || !(gone || t.messageDeleted) || trim(t.content).empty()) continue;
        if (mayBeWriting()) return frameIn(SENTENCE_MS);
        t.toldStranded = true;
        why = gone ? L"The channel isn't available any more." : L"The message was deleted.";
        text += (text.empty() ? L"" : L"\n") + chanTokensToNames(W(t.content));
    }
    if (text.empty()) return;
    std::wstring beginning = text.size() > SHOWN ? text.substr(0, SHOWN) + L"..." : text;
    std::ranges::replace(beginning, L'\n', L' ');
    confirmBox(L"Not sent", why + L" You had written:\n\n" + beginning, L"Copy text", false, false, [text] {
        copyAndSay(text);
        closeModal();
    });
    g_mo.touched = true; // only this dialog still shows the text, so no notice or call may close it
}

// ---- for the next run ----

static Rec recordOf(const DraftText& t, bool draft) {
    Rec r{{"k", "text"}, {"content", t.content}, {"before", t.oldContent}, {"fids", t.fids}};
    r["back"] = draft ? "1" : "";                   // otherwise the text is from the outbox
    r["left"] = t.state == Text::QUEUED ? "" : "1"; // the service may have got it
    r["sent"] = t.cameBack ? "1" : "";              // was returned
    r["perhaps"] = t.maybePosted ? "1" : "";
    if (t.newContent) r["edit"] = *t.newContent;
    for (auto [key, id] :
         {std::pair("cid", t.cid), {"reply", t.replyTo}, {"editing", t.editing}, {"after", t.newestBefore}})
        r[key] = std::to_string(id);
    int number = 0;
    for (const PendingFile& f : t.files) {
        if (f.seen->state == SeenFile::PASTED) continue; // not on the disk yet
        if (f.spoiler) r["spoiler" + std::to_string(number)] = "1";
        r["file" + std::to_string(number++)] = U(f.path);
    }
    return r;
}

static Text textOf(const Rec& r) {
    Text t{.cid = toI(rg(r, "cid")), .content = rg(r, "content"), .replyTo = toI(rg(r, "reply"))};
    t.editing = toI(rg(r, "editing"));
    if (t.editing < MY_LAST) t.editing = 0; // a Text::id, which is unknown in this run
    if (r.count("edit")) t.newContent = rg(r, "edit");
    t.newestBefore = toI(rg(r, "after"));
    t.fids = rg(r, "fids");
    t.oldContent = rg(r, "before");
    for (size_t i = 0; i < PENDING_MAX; i++) {
        const std::string number = std::to_string(i), path = rg(r, ("file" + number).c_str());
        if (path.empty()) break;
        PendingFile f;
        f.path = W(path);
        f.name = f.path.substr(f.path.find_last_of(L"\\/") + 1); // shown above the composer
        f.spoiler = rg(r, ("spoiler" + number).c_str()) == "1";
        t.files.push_back(std::move(f));
    }
    return t;
}

std::vector<Rec> unsentRecords() {
    std::vector<Rec> all;
    std::deque<DraftText> drafts = g_unsent;
    std::deque<Text> outbox = g_outbox;
    if (auto t = composerDraft()) keepDraft(drafts, std::move(*t));
    if (g_up.active) outbox.push_front(g_up.text);
    for (Text& t : outbox) takeUnfinishedEdit(t, drafts);
    for (const DraftText& t : drafts)
        if (!t.toldStranded) all.push_back(recordOf(t, true));
    for (const Text& t : outbox)
        if (!isDone(t) && !t.isGif) all.push_back(recordOf({t, true}, false)); // as if returned
    for (const auto& [uid, text] : g_cardTexts)
        if (!text.empty()) all.push_back({{"k", "card"}, {"uid", std::to_string(uid)}, {"content", U(text)}});
    return all;
}

// In the next run nothing is posted without the user: pending texts become drafts, unless their channel shows them.
void unsentFromRecords(const std::vector<Rec>& records) {
    if (std::exchange(g_restored, false)) return;
    for (const Rec& r : records) {
        if (rg(r, "k") == "card") g_cardTexts.emplace(toI(rg(r, "uid")), W(rg(r, "content")));
        if (rg(r, "k") != "text") continue;
        Text t = textOf(r);
        if (rg(r, "back") == "1") {
            g_unsent.push_back({std::move(t), rg(r, "sent") == "1", rg(r, "perhaps") == "1"});
        } else {
            if (rg(r, "left") == "1") {
                t.state = Text::SENT;
                t.inDoubt = true;
            }
            t.since = GetTickCount();
            g_outbox.push_back(std::move(t));
        }
    }
    findConversations();
    for (const auto& [cid, chan] : g_chan)
        if (chan.loaded) sawPage(cid);
    workOutbox();
    repaint();
}
