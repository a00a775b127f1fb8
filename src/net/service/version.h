#pragma once
// The build's version, by which the newer one of two builds is known. It is the date of the last change in the source.
// ./run writes it beside the programs.
#include <cstdint>

namespace Drav {

int64_t Version();  // in Unix seconds; 0: nobody knows. Ask at the start, since an update may write it anew

}  // namespace Drav
