#include "services/base.h"

#include "services/deferred_delete.h"

void detail::letGo(Object* object) {
  object->life_->object = nullptr;
  deferred_delete::add(object);
}
