#pragma once
// The program as the desktop sees it: its command line, its window, its main loop, and what the system asks of it.

#include <QApplication>
#include <QCommandLineParser>

struct Device;

class QuilloraApplication : public QApplication {
 public:
  static void prepare();  // before the object is made

  // Ends the program with a sentence when there is no display, or when the command line is wrong or asks for help.
  QuilloraApplication(int& argc, char** argv);

  void describe(Device& device) const;  // as the command line wants it
  int run();                            // for the current app, until the window is closed

 private:
  QCommandLineParser options_;
};
