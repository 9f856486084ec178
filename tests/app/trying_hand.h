#pragma once
// A hand that tries something on the whole screen. Its taps slip, and some take their time.

#include <gtest/gtest.h>

#include <QRegularExpression>

#include "app/delegate.h"
#include "tests/support/screens.h"
#include "tests/support/trembling_fingers.h"

struct Hand {
  const char* name;
  TouchKind kind;
  QPointF slips;   // from where a tap lands to where it lifts
  double seconds;  // of a tap
};
inline const Hand kFinger{"a finger", TouchKind::Finger, {6, -5}, 0.08};
inline const Hand kSlow{"a slow finger", TouchKind::Finger, {-5, 7}, 0.45};
inline const Hand kPen{"a pen", TouchKind::Pen, {3, -3}, 0.25};
inline const Hand kMouse{"a mouse", TouchKind::Mouse, {-2, 1}, 0.06};

struct TryingHand {
  Stage& stage;
  const Hand& hand;
  Tremble tremble{.slip = hand.kind == TouchKind::Mouse ? 0 : 0.5, .reports = 120, .kind = hand.kind};
  DrawingPimmViewController& screen = DrawingPimmAppDelegate::sharedDelegate()->viewController();

  void play(const QList<TremblingFingers::Part>& parts) {
    TremblingFingers(stage, tremble).play(parts);
    stage.wait(1);
  }
  void tap(QPointF at) { play({{at, at + hand.slips, 0, 0, hand.seconds, hand.kind}}); }
  void tap(const View& view) { tap(view.convertPointToView(view.bounds().center(), nullptr)); }
  void drag(QPointF from, QPointF to, double rests, double seconds) {
    play({{from, to, 0, rests, rests + seconds, hand.kind}});
  }
  void twoFingers(const QLineF& one, const QLineF& other, double seconds) {  // they neither land nor lift together
    play({{one.p1(), one.p2(), 0, 0.05, seconds}, {other.p1(), other.p2(), 0.05, 0.05, seconds + 0.04}});
  }

  // What comes before the try.
  void press(const char* name) {
    stage.tap(name);
    stage.wait(0.7);
  }
  void paint() { stage.drag({{300, 250}, {700, 480}}); }
  template <class T>
  T& shown() {
    return *viewWithKindOfClass<T>(stage.root());
  }
};

template <class Tries>  // a TryingHand
struct Try {
  const char* what;
  const char* screen;
  QList<Hand> hands;
  const char* (Tries::*outcome)();
  const char* meant;
  bool needsHints = false;

  void givesWhatWasMeant() const {
    for (const Hand& hand : hands) {
      SCOPED_TRACE(testing::Message() << what << ", by " << hand.name);
      Stage stage({.hints = needsHints});
      ASSERT_TRUE(showScreen(screen, stage));
      stage.wait(1);
      Tries tries{{stage, hand}};
      EXPECT_STREQ((tries.*outcome)(), meant);
    }
  }
  std::string name() const { return QString(what).replace(QRegularExpression("[^A-Za-z]+"), "_").toStdString(); }
  friend void PrintTo(const Try& tried, std::ostream* out) { *out << tried.what; }
};
