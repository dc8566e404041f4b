// Whether a form or a dialog still waits for the service's answer. A field of the form's or dialog's state. UI thread.
#pragma once

// Set it to true right after sending a request. It becomes false by itself with any answer to that request (for a
// sign-in: when the records have come), when the connection is lost, and after ten seconds without an answer.
class Awaited {
public:
    Awaited& operator=(bool waits);
    operator bool() const;
    bool inVain() const; // the ten seconds are over, and still no answer has come

private:
    unsigned request = 0; // Request::number; 0 for none
};
