#include "basic-premultiplied-alpha-only.fsh"
