// Whether the server that answers is still the one that the user trusted.
// Comes in here: the loading screen, which then offers to forget the pinned certificate.
// Any thread.
#pragma once

// The chosen server's own port answered last with another certificate than the pinned one. The dialling goes on: it may
// be a network that answers in the server's place.
bool strangerAnswers();
