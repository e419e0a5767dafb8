#pragma once

// From this call on, the first Ctrl-C or request to end the program no longer ends it at once.
// Whoever writes a file asks Interrupted(), breaks off and removes what is unfinished.
void DeferInterrupts();
bool Interrupted();
