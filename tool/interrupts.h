#pragma once

// From this call on, Ctrl-C and requests to end the program no longer end it at once.
// Whoever writes a file asks Interrupted(), breaks off and removes what is unfinished.
void DeferInterrupts();
bool Interrupted();

// At the program's end: lets the signal end it that came first, if one did. Only then does a shell
// leave out the rest of its script. The first process of a container goes on behind this.
void EndByInterrupt();
