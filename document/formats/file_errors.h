#pragma once
// What the user reads when a file doesn't get in or out. The sentences are keys of the localised table.

#include <cerrno>

#include "services/base.h"

inline Error fileError(const char* sentence, int code = EIO) { return {"Quillora", code, sentence}; }

inline Error cancelledError() { return fileError("", ECANCELED); }  // the user knows

constexpr int kNothingToExport = ENODATA, kDamagedDrawing = EBADMSG, kTooLargeDrawing = EFBIG;
inline bool isOfOneDrawing(const Error& error) {  // others may go out all the same
  return error.code == kNothingToExport || error.code == kDamagedDrawing || error.code == kTooLargeDrawing;
}

inline Error notWrittenError() {
  return fileError("The file couldn't be written. Check that there is space, and that the folder can be written to.");
}
inline Error nothingToExportError() {
  return fileError("There is nothing in this drawing to export yet.", kNothingToExport);
}
inline Error damagedDrawingError() {
  return fileError("A drawing is damaged, so it couldn't be exported.", kDamagedDrawing);
}
inline Error noMemoryError() {
  return fileError("There isn't enough memory left for this file. Close other programs, and try again.", ENOMEM);
}
inline Error unreadableError() {
  return fileError("The file couldn't be read. It may have been moved or deleted, or you have no right to read it.");
}
inline Error noRoomError() {
  return fileError("There isn't enough space left to open this file. Free some, and try again.", ENOSPC);
}
inline Error damagedError() { return fileError("This file is damaged, or incomplete."); }
inline Error notArrivedError() { return fileError("This drawing is still on its way from another device.", EAGAIN); }
inline Error tooLargeError() { return fileError("This picture is too large, or has too many layers.", EFBIG); }
