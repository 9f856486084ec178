#pragma once
// How the engine calls its host back: a method name and a list of boxed values. A receiver names its methods once:
//
//   class Store : public HostReceiver {
//     void onLayerRawDataReady(int layer, Bytes rgba);
//     HostMethods hostMethods() override { return {{"onLayerRawDataReady", this, &Store::onLayerRawDataReady}}; }
//   };
//
// For a single answer a closure is enough:
//
//   Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady", [](Bytes rgba) { … }), 0, 0, 0, 1);

#include <cstdint>
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

// Shared, never changed after it was made; null stands for "none".
using Bytes = std::shared_ptr<const std::vector<std::uint8_t>>;
using HostValue = std::variant<std::monostate, bool, std::int8_t, std::int32_t, std::int64_t, float, double, Bytes>;
using HostValues = std::vector<HostValue>;

inline Bytes makeBytes(const void* data, std::size_t size) {
  auto* first = static_cast<const std::uint8_t*>(data);
  return std::make_shared<const std::vector<std::uint8_t>>(first, first + size);
}
inline Bytes makeBytes(std::vector<std::uint8_t> data) {
  return std::make_shared<const std::vector<std::uint8_t>>(std::move(data));
}

class HostObject {
 public:
  virtual ~HostObject() = default;
  // A selector is the method's name, with a colon at its end when it takes values: "onPaperSet", "onPresetLoaded:".
  virtual bool Responds(std::string_view selector) const = 0;
  virtual void Perform(std::string_view selector, const HostValues& values) = 0;
};

// Unboxing: numbers convert to the type asked for, an array is Bytes, a text (up to its zero byte) or a list of floats.
// A value that isn't there is zero, empty or null.
template <class T>
T hostValue(const HostValues& values, std::size_t index) {
  static const HostValue nothing;
  const HostValue& value = index < values.size() ? values[index] : nothing;
  if constexpr (std::is_arithmetic_v<T>) {
    return std::visit(
        [](const auto& v) -> T {
          if constexpr (std::is_arithmetic_v<std::decay_t<decltype(v)>>)
            return static_cast<T>(v);
          else
            return T{};
        },
        value);
  } else {
    const Bytes* bytes = std::get_if<Bytes>(&value);
    if constexpr (std::is_same_v<T, Bytes>) return bytes ? *bytes : Bytes();
    if (!bytes || !*bytes || (*bytes)->empty()) return T{};
    const auto& data = **bytes;
    if constexpr (std::is_same_v<T, std::string>) {
      const char* text = reinterpret_cast<const char*>(data.data());
      return std::string(text, strnlen(text, data.size()));
    } else if constexpr (std::is_same_v<T, std::vector<float>>) {
      std::vector<float> numbers(data.size() / sizeof(float));
      std::memcpy(numbers.data(), data.data(), numbers.size() * sizeof(float));
      return numbers;
    }
  }
}

struct HostMethod {
  std::string_view name;
  bool takesValues;
  std::function<void(const HostValues&)> call;

  template <class Self, class Class, class... Arguments>
  HostMethod(std::string_view name, Self* self, void (Class::*method)(Arguments...))
      : HostMethod(name, std::function<void(Arguments...)>(
                             [self, method](Arguments... values) { (self->*method)(std::move(values)...); })) {}

  template <class... Arguments>
  HostMethod(std::string_view name, std::function<void(Arguments...)> function)
      : name(name), takesValues(sizeof...(Arguments) > 0), call([function](const HostValues& values) {
          [&]<std::size_t... I>(std::index_sequence<I...>) {
            function(hostValue<std::decay_t<Arguments>>(values, I)...);
          }
          (std::index_sequence_for<Arguments...>());
        }) {}

  bool is(std::string_view selector) const {
    return takesValues ? selector.size() == name.size() + 1 && selector.ends_with(':') && selector.starts_with(name)
                       : selector == name;
  }
};
using HostMethods = std::vector<HostMethod>;

// What receivers derive from.
class HostReceiver : public HostObject {
 public:
  HostReceiver() = default;
  HostReceiver(const HostReceiver&) = delete;
  HostReceiver& operator=(const HostReceiver&) = delete;
  bool Responds(std::string_view selector) const override { return find(selector) != nullptr; }
  void Perform(std::string_view selector, const HostValues& values) override {
    if (auto* method = find(selector)) method->call(values);
  }

 protected:
  virtual HostMethods hostMethods() = 0;  // asked once

 private:
  const HostMethod* find(std::string_view selector) const {
    if (methods_.empty()) methods_ = const_cast<HostReceiver*>(this)->hostMethods();
    for (auto& method : methods_)
      if (method.is(selector)) return &method;
    return nullptr;
  }
  mutable HostMethods methods_;
};

template <class Function>
std::shared_ptr<HostObject> hostAnswer(std::string_view name, Function function) {
  struct Answer : HostReceiver {
    explicit Answer(HostMethod method) : method(std::move(method)) {}
    HostMethods hostMethods() override { return {method}; }
    HostMethod method;
  };
  return std::make_shared<Answer>(HostMethod(name, std::function(std::move(function))));
}
