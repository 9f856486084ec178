#pragma once
// Ownership in one page: who owns holds a Ref, who only knows holds a Weak or a Delegate.

#include <atomic>
#include <concepts>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class Object;
template <class T>
using Ref = std::shared_ptr<T>;

namespace detail {
struct Life {
  explicit Life(Object* object) : object(object) {}
  std::atomic<Object*> object;  // null from the moment the last owner lets go, on whatever thread
};
void letGo(Object*);  // dead at once, destroyed on the main thread when the current turn of the loop ends
}  // namespace detail

// Base of everything that is owned, targeted or observed.
class Object : public std::enable_shared_from_this<Object> {
 public:
  Object() : life_(std::make_shared<detail::Life>(this)) {}
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;
  virtual ~Object() { life_->object = nullptr; }

 private:
  template <class>
  friend class Weak;
  friend void detail::letGo(Object*);
  std::shared_ptr<detail::Life> life_;
};

// The only way to create an Object on the heap.
template <std::derived_from<Object> T, class... Arguments>
Ref<T> make(Arguments&&... arguments) {
  return Ref<T>(new T(std::forward<Arguments>(arguments)...), [](T* object) { detail::letGo(object); });
}

// Knows an object without owning it. T may be an interface that the object's class implements.
// Works with `this` in a constructor, too. Main thread only.
template <class T>
class Weak {
 public:
  Weak() = default;
  Weak(std::nullptr_t) {}
  template <class U>
  requires std::convertible_to<U*, T*> Weak(U* object) {
    if (object) life_ = static_cast<const Object*>(object)->life_, target_ = object;
  }
  template <class U>
  requires std::convertible_to<U*, T*> Weak(const Ref<U>& object) : Weak(object.get()) {}

  template <class U>
  requires(!std::same_as<U, T> && std::convertible_to<U*, T*>) Weak(const Weak<U>& other)
      : life_(other.life_), target_(other.target_) {}

  T* get() const { return life_ && life_->object ? target_ : nullptr; }
  Ref<T> lock() const {  // none while the object is being constructed
    Object* object = life_ ? life_->object.load() : nullptr;
    if (!object) return {};
    auto owner = object->weak_from_this().lock();
    return owner ? Ref<T>(owner, target_) : Ref<T>();
  }
  T* operator->() const { return get(); }
  T& operator*() const { return *get(); }
  explicit operator bool() const { return get(); }
  friend bool operator==(const Weak& a, const T* b) { return a.get() == b; }

 private:
  template <class>
  friend class Weak;
  std::shared_ptr<detail::Life> life_;
  T* target_ = nullptr;
};

// A Weak whose arrow never fails: without a delegate, T's default bodies answer.
template <class T>
class Delegate : public Weak<T> {
 public:
  using Weak<T>::Weak;
  T* operator->() const {
    static T nobody;
    T* somebody = this->get();
    return somebody ? somebody : &nobody;
  }
};

// Announces something to whoever connected. Connecting again under the same name replaces.
// Handlers may connect and disconnect while it sounds; a dead owner isn't called.
template <class... Arguments>
class Signal {
 public:
  using Handler = std::function<void(Arguments...)>;
  void connect(Object* owner, const char* name, Handler handler) {
    disconnect(owner, name);
    handlers_.push_back(std::make_shared<Entry>(Entry{Weak<Object>(owner), owner, name, std::move(handler)}));
  }
  void disconnect(Object* owner, const char* name = nullptr) {
    std::erase_if(handlers_, [&](const auto& entry) {
      bool match = (entry->owner == owner && (!name || entry->name == name)) || !entry->alive;
      if (match) entry->connected = false;
      return match;
    });
  }
  void operator()(Arguments... arguments) {
    for (auto& entry : std::vector(handlers_))
      if (entry->connected && entry->alive) entry->handler(arguments...);
  }

 private:
  struct Entry {
    Weak<Object> alive;
    Object* owner;
    std::string name;
    Handler handler;
    bool connected = true;
  };
  std::vector<std::shared_ptr<Entry>> handlers_;
};

// What went wrong, for a reader: `text` is a sentence that can be shown.
struct Error {
  std::string domain;
  int code = 0;
  std::string text;
};

// A four-letter tag as a number: code("sett").
constexpr long long code(const char (&text)[5]) {
  long long value = 0;
  for (int i = 0; i < 4; ++i) value = value * 256 + static_cast<unsigned char>(text[i]);
  return value;
}
