// Uploads the files of a message one after the other, in chunks, and then sends the message.
// Called by sending, TIMER_UPLOAD and the packet handlers. UI thread.
#pragma once
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "messages/composer/outbox.h"

struct UploadJob {
    bool active = false;
    Text text;                            // sent when all its files are uploaded
    size_t index = 0;                     // of the current file, and so the number of complete ones
    std::string fid;                      // given by the service; empty until then, and matches no file
    std::string key;                      // sent with the request for a fid, and returned with it
    long long sent = 0, acked = 0;        // bytes of the current file
    std::string readAhead;                // bytes that were read from the file and are sent next
    std::shared_ptr<std::string> reading; // buffer of the read in progress, or null
    bool misread = false;                 // the file could not be read properly once

    struct Piece {
        long long end; // position in the file
        uint32_t sentAt;
    };
    std::deque<Piece> unanswered;
    uint32_t answeredAt = 0;  // tick of the last answer, or at which the client began to wait for one
    bool rareAnswers = false; // the service does not acknowledge every chunk
    int losses = 0;           // connections lost during the current file
};
extern UploadJob g_up;

void startUpload(Text text);
bool uploadRuns();                         // shows a notice if so
void uploadFileSeen(const SeenFile& seen); // continues if the upload has waited for this file to be examined
void uploadPump();                         // sends as many chunks as the acknowledgements allow

// ---- the service's answers ----

void uploadReady(const std::string& key, const std::string& fid); // the file with this key can be sent
constexpr long long NO_NUMBER = -1;
void uploadAck(const std::string& fid, long long got); // bytes received so far; NO_NUMBER if the service doesn't say
void uploadDone(const std::string& fid);               // the file is complete

void uploadResume(); // at the first "ready" of a connection: starts again with the current file
bool uploadRefused(const Pkt& request, const std::wstring& reason); // returns false if it was not for this upload

void uploadCancel(); // by the user: files and text return to the composer. Does nothing without a job
Text endUpload();    // returns its message
