#pragma once
// The drawing engine as its host sees it. Other folders include this header, or one that it includes, and no other.
//
// The host gives strokes, pictures and commands, has the view drawn wherever it shows it, and is called back by method
// name (host_object.h). All calls belong to the main thread.
//
//   Engine_SetHost({.assets = …, .temporary = …, .makeCurrent = …});   once, before anything else
//   Engine_Reset();
//   Engine_OnSurfaceCreated(width, height, scale, scale);   with the context current
//   Engine_OnSurfaceChanged(…); Engine_SetFrame(…);         view size, and where the canvas lies in it
//   Engine_OnDrawFrame();                                   one frame; the picture is there then
//   Engine_DrawView(…);                                     shows it, or only Engine_TakeChangedPart()
//
// "Queued" calls act in the next frame, in their order; every other call acts at once. A frame has sent all its
// callbacks when it returns. Queued work waits while a stroke is drawn, unless Engine_RequestFlush came first.
// After Engine_Reset nothing but settings is kept, until the next Engine_OnSurfaceCreated.
//
// Units. View pixels: x right, y down from the view's top left corner; every position that the host passes in is in
// them. View points: the same divided by the content scale. Canvas points: the same for the canvas. Pictures are
// premultiplied RGBA bytes, rows without padding, first row on top except where noted.
//
// Callbacks, sent to the handler or listener given:
//
//   onPresetLoaded (ZFFFIZ)V        six values, see Engine_LoadPreset
//   onLayerBaseRawDataSet (I)V      layer
//   onLayerBasePNGSet (I)V          layer
//   onPaperSet ()V
//   onRender (III)V                 texture to draw into, its framebuffer, texture of the current layer
//   onLayerRawDataReady (I[B)V      layer, picture or none when the layer is empty
//   onPreviewRawDataReady ([B)V     picture
//   onStickerPNGReady ([B)V         PNG or none
//   onTesselationNeeded ([F)V       the lasso's closed outline, x and y in canvas points; answer with
//                                   Engine_SetTesselationResult before returning, or nothing is filled
//   onUndoStackStackEvent, onUndoStackUndoEvent, onUndoStackRedoEvent, onUndoStackUnstackEvent ([B)V
//                                   name of the record that was pushed, undone, redone, dropped; UndoRecord reads it

#include <array>
#include <span>

#include "engine/blend_mode.h"
#include "engine/host_object.h"
#include "engine/undo/undo_record.h"

using HostHandler = std::shared_ptr<HostObject>;  // kept until it was called; none is allowed everywhere

struct EngineHost {
  std::string assets;     // folder with shaders/, xmls/, papers/, …
  std::string documents;  // where names are looked up first while no base folder is set; may be empty
  std::string temporary;  // undo data go into a private folder below it
  // What goes wrong; with ENGINE_TRACE in the environment also every event. None: to standard error.
  std::function<void(std::string_view module, std::string_view message)> log;
  std::function<void()> makeCurrent;  // makes the context current for calls that draw at once; may be none
};
void Engine_SetHost(EngineHost host);

// Where files are looked for before the assets: a folder, and a subfolder of it. Empty: none.
void Asset_SetBaseFolder(const std::string& folder);
void Asset_SetSubFolder(const std::string& folder);
// "shaders/", the default, or "shaders~coloring/", which keeps strokes inside the mask's regions.
void ShaderProgram_SetFolder(const std::string& folder);

// --- Surface and frame -------------------------------------------------------------------------------------------

int Engine_GetLongestSide();  // of a canvas, in pixels: the graphics card sets it
void Engine_Reset();
void Engine_OnSurfaceCreated(int width, int height, float scaleX, float scaleY);  // canvas size in pixels
void Engine_OnSurfaceChanged(int width, int height, float scaleX, float scaleY);  // view size in pixels
void Engine_SetFrame(int x, int y, int width, int height);                        // canvas in the view, pixels
void Engine_SetClearColor(float r, float g, float b);                             // around the canvas
// Nibs and patterns keep their angle to the hand, whatever way up the canvas lies on the screen.
void Engine_SetViewRotation(float radians);      // clockwise
void Engine_SetTime(std::int64_t milliseconds);  // of the clock that strokes are timed by: now, before a frame
void Engine_OnDrawFrame();
// What frames have changed in the view since this was last asked: pixels, y down. The host shows no more than that.
struct ViewPart {
  int x = 0, y = 0, width = 0, height = 0;
};
ViewPart Engine_TakeChangedPart();
// Draws the view as the last frame has left it, or a part of it, into the framebuffer that is bound: in the engine's
// context or in another one that shares its textures, such as a window's. False while there is no whole picture.
struct ViewTarget {
  int width, height;                             // of the framebuffer, pixels
  std::array<float, 6> place{1, 0, 0, 1, 0, 0};  // leads from view pixels there, as ax + cy + e and bx + dy + f; y down
  ViewPart part;                                 // of the framebuffer, y down: what lies around it stays
};
bool Engine_DrawView(const ViewTarget& target);
void Engine_SetShownScale(float scale);  // pixels of the screen for one of the view; before it is drawn at another one
// Takes memory for one of the layers that the loaded tool paints into; its first stroke would take it for all of them
// at once. One for each idle frame. Whether one was missing.
bool Engine_MakeNextSurface();
// Joins layers that lie below and above the current one, so that a change of it costs the same with thirty layers as
// with two: a part for each idle frame. Whether there was one to do.
bool Engine_JoinNextLayers();
void Engine_AllowJoinedLayers(int allow);  // not while memory is short
// Draws what the next stroke of the loaded tool will draw, on a small sheet that nobody sees. A driver builds its
// programs when they are drawn with for the first time, which takes it up to a tenth of a second: better now, in idle
// time, than under the pen. One call does a frame's share: call it with 1 first, and in the next idle frames with what
// the last call has answered, until that is 0. A stroke that comes before that builds the rest itself.
int Engine_Rehearse(int next);
// The same for a tool that isn't loaded. It waits for strokes.
int Engine_RehearsePreset(const std::string& preset, int next);
// Ends the stroke and runs everything queued in the next frame. Whether there is anything to do.
bool Engine_RequestFlush();

// --- Opening a large drawing, with no turn of the main thread that takes long ------------------------------------

// A layer's picture on its way to the graphics card, in parts between frames, while another drawing is on the canvas.
namespace engine {
class Layer;
}
using LayerPicture = std::shared_ptr<engine::Layer>;
LayerPicture Engine_NewLayerPicture(int width, int height);  // pixels
// Some rows, counted from the top, of a picture of that size. All of them must come.
void Engine_WritePictureRows(const LayerPicture& picture, const Bytes& rgba, int first, int count);
void Engine_SetLayerPicture(int layer, LayerPicture picture);  // queued; the layer's size, and given to one layer only
// From now on frames do what is queued and show nothing new, until the last part of the picture of all layers is there.
// A stroke doesn't wait for it.
void Engine_HoldView();
bool Engine_CompositeNextPart();  // whether there was one to do; then a frame is due

// --- Saving a large drawing, in the same way ---------------------------------------------------------------------

// Ahead of the requests below, between frames. Adds some rows of a layer, counted from the top: none while a stroke is
// drawn, which may be working on them, of an empty layer, or of one that hasn't the canvas's size.
bool Engine_ReadLayerRows(int layer, int first, int count, std::vector<std::uint8_t>& rgba);
// Of the preview at half the canvas's size. Whether more of it is missing; what changes the drawing drops all of it.
bool Engine_ReadNextPreviewPart();
bool Engine_IsBusy();  // a stroke is being drawn, a sticker moved or an area filled

// --- Strokes: times in milliseconds, positions in view pixels ----------------------------------------------------

void Engine_OnTouchBegan(std::int64_t timestamp, float x, float y);
void Engine_OnTouchMoved(std::int64_t timestamp, float x, float y);
void Engine_OnTouchEnded(std::int64_t timestamp, float x, float y);
// pressure 0 to 1; altitude in radians, ½π is upright; azimuth as a unit vector in the view
void Engine_OnStylusTouchBegan(std::int64_t timestamp, int isPencil, float x, float y, float pressure, float altitude,
                               float azimuthX, float azimuthY);
void Engine_OnStylusTouchMoved(std::int64_t timestamp, float x, float y, float pressure, float altitude, float azimuthX,
                               float azimuthY);
void Engine_OnStylusTouchEnded(std::int64_t timestamp, float x, float y, float pressure, float altitude, float azimuthX,
                               float azimuthY);
bool Engine_IsStrokeSoakingIn();  // the next frame shows more of it, also without another point
void Engine_Tap(float x, float y);
void Engine_CancelStroke();
// Tells where a stroke's point is painted: somewhere else, or at several places. Asked for every dab, unlike the
// callbacks above; nothing is painted elsewhere when it names no place.
struct ViewPoint {
  float x, y;  // view points
};
using EngineRuler = std::function<std::vector<ViewPoint>(ViewPoint)>;
void Engine_SetRuler(EngineRuler ruler);  // none: where it is

// --- Brush -------------------------------------------------------------------------------------------------------

// Queued. onPresetLoaded: whether it was loaded, opacity, layer opacity and size as sliders show them (0 to 1),
// compositing mode, whether wet paint was dried for it. All zero when the preset is the loaded one already or can't be
// read; the old brush then stays. An empty path forgets which preset is loaded: the next load reads its file again.
void Engine_LoadPreset(const std::string& path, HostHandler handler);
void Engine_SetDefaultTimeConstant(float value);  // seconds; smoothing of presets that name none
void Engine_SetFilteringEnabled(int mode);        // 1: points pass the preset's smoothing
bool Engine_IsFilteringEnabled();
void Engine_SetColor(float r, float g, float b);
void Engine_SetColorBlending(int on);                      // paint mixes with what it is drawn over
void Engine_SetFillingTextures(const std::string& names);  // separated by ':', one is drawn for each stroke
void Engine_SetFillingRotation(float radians);
void Engine_SetStrokeCompositingMode(int mode);
void Engine_SetEraseMode(int on);
bool Engine_GetEraseMode();
float Engine_GetSize();            // canvas points
void Engine_SetSize(float value);  // 0 to 1; pixelators: cell width
void Engine_SetOpacity(float value);
float Engine_GetTexture();
void Engine_SetTexture(float value);
bool Engine_HasTexture();
void Engine_SetTextureEnabled(int on);
float Engine_GetContrast();
void Engine_SetContrast(float value);
float Engine_GetZoomExponent();
float Engine_GetDryAutoTimer();  // seconds; 0: doesn't dry by itself

// What the loaded brush follows, besides size and opacity. Setting anything else changes nothing in its strokes.
struct BrushTraits {
  bool color = false;  // otherwise it works with the paint that is there, or takes it away
  bool textureEnabled = false, texture = false, contrast = false, colorBlending = false;
};
BrushTraits Engine_GetBrushTraits();

// One stroke of a pen on a small sheet of its own, of the drawing's paper. Drawing, loaded brush and undo know nothing
// of it, and the same values give the same picture.
struct StrokePreview {
  int width = 0, height = 0;  // pixels
  float scale = 1;            // pixels in a canvas point
  Bytes underpainting;        // a picture of that size; may be none
  std::string preset;
  std::array<float, 3> color{};
  float size = 1;  // as Engine_GetSize tells it
  float opacity = 1, texture = 1, contrast = 0;
  bool textureEnabled = true;
  struct Point {
    std::int64_t time;
    float x, y, pressure;  // pixels
  };
  std::vector<Point> way;
};
Bytes Engine_DrawPreview(const StrokePreview& preview);  // none without a surface, or a preset that has a brush

// --- Wet paint ---------------------------------------------------------------------------------------------------

bool Engine_NeedsDrying();
bool Engine_IsColorMapClean();
bool Engine_HasWetPaint();
bool Engine_WillDarkenEdges();
bool Engine_Dry();                     // whether anything dries; it does in the next frame
void Engine_ApplyStrokeToMainLayer();  // queued
// Whether a stroke or a filling has left nothing because of its layer's alpha lock, since this was last asked. Such a
// one is no undo step either.
bool Engine_TakeKeptOutByLock();

// --- Undo (the first five are queued) ----------------------------------------------------------------------------

void Engine_Undo();
void Engine_Redo();
void Engine_OpenUndoGroup();
void Engine_CloseUndoGroup();
void Engine_ResetUndoStack();
bool Engine_MoveUndoDataToMemory();  // when the disk is needed for more; answers whether it got any room
bool Engine_CanUndo();
bool Engine_CanRedo();
void Engine_SetUndoListener(HostHandler listener);

// --- Layers: 0 is the background. All queued but the getters, the current layer and the alpha lock ---------------

void Engine_AddLayer(int width, int height, int recordUndo);  // pixels, 0: as the canvas
inline void Engine_AddLayer(int recordUndo) { Engine_AddLayer(0, 0, recordUndo); }
int Engine_GetLayerCount();
void Engine_DeleteLayer(int index);
void Engine_EraseLayer(int index, int recordUndo);
void Engine_MoveLayer(int from, int to);
void Engine_FlipLayer(int index, int horizontal);
void Engine_DuplicateLayer(int index);
void Engine_MergeLayers(int first, int second);  // the first onto the second
void Engine_SetLayerHidden(int index, int hidden);
void Engine_SetLayerOpacity(int index, int recordUndo, float opacity);  // without undo at once
void Engine_SetLayerCompositingMode(int index, int mode);
void Engine_SetLayerAlphaLocked(int index, int locked);
bool Engine_IsLayerEmpty(int index);
int Engine_GetCurrentLayerIndex();
void Engine_SetCurrentLayerIndex(int index);

// --- PNG files, on any thread and without a surface ---------------------------------------------------------------

Bytes Engine_DecodePNG(std::span<const std::uint8_t> file);  // premultiplied RGBA; none if the file is damaged
[[nodiscard]] std::vector<std::uint8_t> Engine_EncodePNG(int width, int height, const std::uint8_t* rgba);  // or empty

// --- Pictures in and out, all queued -----------------------------------------------------------------------------

void Engine_SetLayerBaseRawData(int layer, Bytes rgba, HostHandler handler);  // none clears the layer
void Engine_SetLayerBasePNG(int layer, Bytes png, HostHandler handler);
// blendDst: GL's destination factor. Sizes of 0 mean the canvas's.
void Engine_BlendLayerWithRawData(int layer, Bytes rgba, int compositingMode, int blendDst, int linearFiltering,
                                  int width, int height);
// Starts a stroke that the host paints: from pixels (first row at the BOTTOM), or by GL in onRender.
// Engine_ApplyStrokeToMainLayer lays it down.
void Engine_SetRenderLayerWithRawData(Bytes rgba, int alphaLocked, HostHandler handler, int width, int height);
void Engine_GetLayerCurrentRawData(int layer, HostHandler handler, int width, int height, int withStroke);
void Engine_GetPreviewRawData(HostHandler handler, int width, int height, int extra, int checkerForHiddenBackground);
void Engine_GetPreviewRawDataWithChecker(HostHandler handler, int width, int height, int extra);
// At once: what is seen there, premultiplied; the checker stands for a hidden background. View pixels.
std::array<std::uint8_t, 4> Engine_GetColorAt(float x, float y);
bool Engine_IsPainted(float x, float y);  // at once: whether anything is seen there but the bare sheet; view pixels
// Files of the background's picture, and of the grain that brushes feel; rgba: the paper's colour, four floats.
void Engine_SetPaper(const std::string& paper, const float* rgba, const std::string& grain, const std::string& grey,
                     HostHandler handler, int recordUndo);
void Engine_GetPaper(std::string& paper, float* rgba, std::string& grain);  // undo and redo change it, too
void Engine_SetBackgroundTexture(Bytes rgba, int width, int height);  // behind the canvas; first row at the BOTTOM
void Engine_SetCheckerTexture(Bytes rgba, int width, int height);     // in place of a hidden background

// --- Regions and fills -------------------------------------------------------------------------------------------

struct PathInfo {
  std::int64_t start = 0, count = 0;  // points
};
struct FillGrain {
  std::string names;  // separated by ':', one is drawn
  float factor = 1;
  int mode = 0;
};
struct TesselationResult {
  bool clearFirst = false;
  bool alphaLocked = false;
  int pathCount = 0;
  std::vector<float> points;  // x and y in canvas points
  std::vector<PathInfo> pathInfos;
  std::string outlinePreset;  // its brush draws the first path's outline; may be empty
  float opacity = 1;
  float grainAngle = 0;  // radians
  float grainScale = 1;
  std::vector<FillGrain> grains;  // up to three
};
void Engine_SetTesselationListener(HostHandler listener);
void Engine_SetTesselationResult(TesselationResult result);
void Engine_SetFillingResult(TesselationResult result);  // an answer without paths
void Engine_SetCutting(int on);  // 1, the default: the lasso's ends are trimmed before it is closed. 0 while it cuts

void Engine_SetMaskPixels(Bytes rgba);  // regions for strokes; canvas size, first row at the BOTTOM; queued
void Engine_SetMaskFileName(const std::string& name);   // queued
void Engine_EraseLayerWithMask(int index, Bytes rgba);  // where the mask is opaque; queued
void Engine_EraseLayerWithPaths(int index, int pathCount, std::vector<float> points,
                                std::vector<PathInfo> pathInfos);  // and lifts the pixels as a sticker; queued
void Engine_FillLayerWithColorAtPosition(int layer, std::vector<FillGrain> grains, float x, float y, float opacity,
                                         float grainRotation, float grainScale);  // queued
void Engine_StartFillAnimation(float x, float y);                                 // before the fill; view pixels
void Engine_PlayFillAnimation();                                                  // after it
void Engine_StopFillAnimation();
bool Engine_IsFillAnimationRunning();

// --- Sticker: pixels lifted off their layer, moved by the stroke calls -------------------------------------------

void Engine_CreateStickerFromLayer(int index);   // queued
void Engine_CommitSticker();                     // queued
void Engine_CancelSticker();                     // queued; its pixels go back, and no step is left to redo
void Engine_RemoveSticker();                     // queued
void Engine_GetStickerPNG(HostHandler handler);  // queued
bool Engine_HasSticker();
int Engine_HasStickerMoved();  // the other way round: 1 while it lies where it was lifted, 0 once it has moved
bool Engine_HitTestSticker(float x, float y);
bool Engine_SetStickerOutlineSpeed(float step);
void Engine_ScaleSticker(float x, float y, float step);  // by a wheel that stands there
// The second finger of a gesture; the first comes as a stroke.
void Engine_OnStickerTouchBegan(std::int64_t timestamp, float x, float y, bool trembles = true);  // a mouse doesn't
void Engine_OnStickerTouchMoved(std::int64_t timestamp, float x, float y);
void Engine_OnStickerTouchEnded(std::int64_t timestamp, float x, float y);
