#pragma once
// How the process gets its memory from the system. Whether it gets huge pages is decided before main(), by the
// environment: see tools/huge_pages.

void arrangeMemoryPages();  // the first call of main()
void returnFreeMemory();    // to the system, also from between what is in use; takes some 10 ms
