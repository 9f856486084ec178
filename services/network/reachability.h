#pragma once
// Whether there is a network at all. It asks the system and sends nothing.

class Reachability {  // replaceService<Reachability, …>() puts another answer in its place
 public:
  virtual ~Reachability() = default;
  static bool isNetworkReachable();

 private:
  virtual bool hasNetwork() const;  // some interface other than loopback is up and has an address
};
