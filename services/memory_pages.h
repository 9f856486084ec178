#pragma once
// How the process gets its memory from the system.
//
// Without a GPU every layer is ordinary memory, and what a new one costs is the first touch of each of its pages: in a
// virtual machine 60 ms for a layer in small pages, and 3 ms in huge ones.

// The first call of main(). It may start the program anew in the same process, with the same arguments; it doesn't when
// GLIBC_TUNABLES is set, be it to nothing.
void arrangeMemoryPages(char** argv);
