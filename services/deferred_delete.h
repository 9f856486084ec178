#pragma once
// Where objects lie between being let go and being destroyed.

class Object;

namespace deferred_delete {
void add(Object* object);  // from any thread; destroyed at once when no loop is left that could do it
void empty();              // destroys what lies there and whatever that lets go; main thread
}  // namespace deferred_delete
