#pragma once
// A service that reaches outside the app's own folders. An app starts with the harmless base class; the application
// puts the real one in its place, a test its double.

#include "services/app.h"

template <class Service>
struct Replaceable {
  std::unique_ptr<Service> current = std::make_unique<Service>();
};

template <class Service>
Service& currentService() {
  return *app().shared<Replaceable<Service>>().current;
}

template <class Service, std::derived_from<Service> Kind>
Kind& replaceService() {
  auto made = std::make_unique<Kind>();
  Kind& service = *made;
  app().shared<Replaceable<Service>>().current = std::move(made);
  return service;
}
