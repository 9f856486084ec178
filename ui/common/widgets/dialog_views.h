#pragma once
// What dialogs with a column of rows are made of.

#include "kit/controls/fields.h"

inline constexpr double kDialogWidth = 280, kDialogRowHeight = 40, kDialogButtonHeight = 50;
inline constexpr double kDialogRowsReachUp = 12;  // callers move the rows this far into the text's lower margin

// The tags of a dialog's fixed views. Rows have multiples of 16.
enum DialogTag {
  DialogGround = 2,
  DialogContainer = 3,
  DialogWebView = 4,
  DialogCancel = 5,
  DialogOk = 6,
  DialogClose = 7,
  DialogLineAboveButtons = 8,
  DialogLineBetweenButtons = 9
};

// As large as the screen. Its subviews are the background and the panel, which is as high as `html` needs.
Ref<View> makeDialogView(const QString& html, bool isDark);

Ref<Button> makeDialogButtonRow(const Image& image, const QString& title);
Ref<ImageView> makeDialogCheckMark(const View& row);  // placed at the row's end; ticked when it is highlighted

struct DialogFieldRow {
  Ref<View> row;
  Ref<TextField> field;
};
DialogFieldRow makeDialogFieldRow(const Image& icon, const QString& text, const QString& placeholder);
