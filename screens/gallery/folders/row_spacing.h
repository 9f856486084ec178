#pragma once
// A row of covers or cards with one in the middle. Where there is room its neighbours are seen whole, smaller if need
// be; in a narrow window they keep their size, and their edges show that the row goes on.

struct RowSpacing {
  double pitch;   // points from one to the next
  double beside;  // how wide those are that aren't in the middle
};

// `narrow` is the spacing without room, with the neighbours at their largest.
RowSpacing spacingOfRow(double width, double middle, RowSpacing narrow);
