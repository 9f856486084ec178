// The reference stroke painted by libmypaint, which painters know: a soft round brush on one core.
// engine_bench runs it and prints the engine's share of it.
//
//   OMP_NUM_THREADS=1 libmypaint_stroke [canvas]      one line a radius: radius, dabs a second
#include <libmypaint/mypaint-brush.h>
#include <libmypaint/mypaint-fixed-tiled-surface.h>
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <time.h>

enum { kSamples = 2400, kRepeats = 3 };

static double now(void) {
  struct timespec t;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &t);  // as the engine's own figure
  return t.tv_sec + t.tv_nsec * 1e-9;
}

static int ascending(const void* a, const void* b) {
  const double x = *(const double*)a, y = *(const double*)b;
  return (x > y) - (x < y);
}

static MyPaintSurfaceDrawDabFunction realDrawDab;
static long dabs;
static int countingDrawDab(MyPaintSurface* s, float x, float y, float r, float cr, float cg, float cb, float o, float h,
                           float ae, float ar, float an, float la, float co) {
  ++dabs;
  return realDrawDab(s, x, y, r, cr, cg, cb, o, h, ae, ar, an, la, co);
}

static MyPaintBrush* makeBrush(double radius) {
  MyPaintBrush* brush = mypaint_brush_new();
  mypaint_brush_from_defaults(brush);
  mypaint_brush_set_base_value(brush, MYPAINT_BRUSH_SETTING_RADIUS_LOGARITHMIC, logf(radius));
  mypaint_brush_set_base_value(brush, MYPAINT_BRUSH_SETTING_HARDNESS, 0.3f);
  mypaint_brush_set_base_value(brush, MYPAINT_BRUSH_SETTING_OPAQUE, 0.6f);
  mypaint_brush_set_base_value(brush, MYPAINT_BRUSH_SETTING_DABS_PER_ACTUAL_RADIUS, 5);
  mypaint_brush_set_base_value(brush, MYPAINT_BRUSH_SETTING_DABS_PER_BASIC_RADIUS, 0);
  return brush;
}

// The same curve as in reference_stroke.h.
static double paint(double radius, int canvas) {
  const double turn = 2 * acos(-1), middle = canvas / 2.0, reach = canvas * 0.42;
  MyPaintFixedTiledSurface* fixed = mypaint_fixed_tiled_surface_new(canvas, canvas);
  MyPaintSurface* surface = mypaint_fixed_tiled_surface_interface(fixed);
  realDrawDab = surface->draw_dab;
  surface->draw_dab = countingDrawDab;
  MyPaintBrush* brush = makeBrush(radius);
  mypaint_brush_stroke_to(brush, surface, middle, middle + reach * sin(0.7), 0, 0, 0, 10);  // arrives without paint
  dabs = 0;
  const double start = now();
  for (int i = 0; i < kSamples; ++i) {
    const double u = (double)i / kSamples;
    MyPaintRectangle touched;
    mypaint_surface_begin_atomic(surface);
    mypaint_brush_stroke_to(brush, surface, middle + reach * sin(3 * turn * u), middle + reach * sin(4 * turn * u + 0.7),
                            0.6 + 0.4 * sin(11 * turn * u), 0, 0, 1.0 / 240);
    mypaint_surface_end_atomic(surface, &touched);
  }
  const double seconds = now() - start;
  mypaint_brush_unref(brush);
  mypaint_surface_unref(surface);
  return dabs / seconds;
}

int main(int argc, char** argv) {
  const int canvas = argc > 1 ? atoi(argv[1]) : 2048;
  if (canvas < 64 || canvas > 16384) return fprintf(stderr, "libmypaint_stroke [canvas]\n"), 2;
  const double radii[] = {4, 16, 64, 128};
  for (int r = 0; r < 4; ++r) {
    double speeds[kRepeats];
    for (int i = 0; i < kRepeats; ++i) speeds[i] = paint(radii[r], canvas);
    qsort(speeds, kRepeats, sizeof *speeds, ascending);
    printf("%.0f %.0f\n", radii[r], speeds[kRepeats / 2]);
  }
  return 0;
}
