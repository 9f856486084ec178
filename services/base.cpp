#include "services/base.h"

#include "services/bin.h"

void detail::letGo(Object* object) {
  object->life_->object = nullptr;
  bin::add(object);
}
