#pragma once
// Which of two builds is the newer one. ./run writes it beside the programs: the date of the last change in the
// checkout that they were built from.
#include <cstdint>

namespace Drav {

int64_t Version();  // in Unix seconds; 0: nobody knows. Ask at the start, since an update may write it anew

}  // namespace Drav
