#pragma once
// PackBits, the run-length coding of Photoshop's rows.

#include "document/formats/big_endian.h"

ByteBuffer packedBits(ByteSpan row);
// False unless the packed bytes fill the row exactly.
[[nodiscard]] bool unpackBits(ByteSpan packed, std::span<std::uint8_t> row);
