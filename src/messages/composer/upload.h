// The upload of a message's files, one after the other in chunks; the message follows the last one.
// Called by sendComposer (startUpload), TIMER_UPLOAD and the dispatcher with the service's answers.
// UI thread.
#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "messages/composer/outbox.h"

struct UploadJob {
    bool active = false;
    Text text;        // it leaves when all its files are there
    size_t index = 0; // the file on its way; as many are complete
    std::string fid;  // empty until the service has given one: matches nothing then
    std::string key;
    long long sent = 0, acked = 0;        // bytes of this file
    std::string ahead;                    // those that were read, and leave next
    std::shared_ptr<std::string> reading; // where more of them are being read to
    bool misread = false;                 // once

    struct Piece {
        long long end; // in the file
        uint32_t sentAt;
    };
    std::deque<Piece> unanswered;
    uint32_t answeredAt = 0;
    bool rareAnswers = false; // the service acknowledges only now and then
    long long fellAt = 0;     // bytes of this file that were there when the last line fell
    int falls = 0;            // of lines at that place
    bool asking = false;      // how much of the file the service has kept from the last line
    long long kept = -1;      // its last answer
    bool wentOn = false;      // from there

    // What the service does with the part of a file that an earlier connection has brought. Outlasts the job.
    enum { UNKNOWN, DOUBTED, KEPT, LOST } parts = UNKNOWN;
};
extern UploadJob g_up;

void startUpload(Text text);
bool uploadRuns();                         // and its user is told to wait
void uploadFileSeen(const SeenFile& seen); // the next file may have waited for it
void uploadPump();                         // as many chunks as the service's acknowledgements allow

// The service's answers.
void uploadReady(const std::string& key, const std::string& fid); // it awaits the file that was announced with this key
constexpr long long NO_NUMBER = -1;
void uploadAck(const std::string& fid, long long got); // bytes that it has
void uploadDone(const std::string& fid);               // it has the whole file

void uploadLostConnection();
void uploadResume(); // connected again: the file that was on its way goes on, or begins anew
bool uploadRefused(const Pkt& request, const std::wstring& reason); // false: another one's

void uploadCancel(); // by its user, who gets files and text back. Nothing without a job
Text endUpload();    // the message that it was for
