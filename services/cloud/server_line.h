#pragma once
// The way to a database server, for a thread that watches the one that waits for an answer. The driver keeps its socket
// to itself, also while it connects, so the sockets are known by where they lead.

#include <QtGlobal>

struct Traffic {  // of a request, in bytes
  qint64 sent = 0;
  qint64 mostReceived = 16 << 20;  // a server that sends more is cut off
};

class ServerLine {
 public:
  explicit ServerLine(int port) : port_(port) {}
  qint64 bytesReceived()
      const;         // by the sockets that are open; nothing is known of those on this machine's file system
  void cut() const;  // whoever waits for the server learns that it is gone

 private:
  int port_;
};
