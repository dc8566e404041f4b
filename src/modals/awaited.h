// Whether a form or a dialog still waits for the service. Part of the state of whoever has sent something. UI thread.
#pragma once

// True from the request until its answer, whatever that says: nobody has to end it. It also ends when the connection is
// lost, and after ten seconds without an answer.
class Awaited {
public:
    // True, right after sending: for the answer to that request.
    Awaited& operator=(bool waits);
    operator bool() const;
    bool inVain() const; // those ten seconds are over

private:
    unsigned request = 0;
};
