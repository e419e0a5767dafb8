#pragma once

// From this call on, Ctrl-C and requests to end the program no longer end it at once.
// Whoever writes a file asks Interrupted(), breaks off and removes what is unfinished.
void DeferInterrupts();
bool Interrupted();
