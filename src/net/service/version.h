#pragma once
// The build's version, which tells the newer of two builds. It is the date of the last change in the source. ./run
// writes it beside the programs.
#include <cstdint>

namespace Drav {

int64_t Version();  // in Unix seconds; 0: unknown. Ask at the start, since an update overwrites the file

}  // namespace Drav
