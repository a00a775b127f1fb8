# For the page, the libraries that the table names are those of the kit (web/kit), or the browser does their work.
add_compile_options(-isystem${WEB_KIT}/include/c++ -isystem${WEB_KIT}/include)
add_compile_options(-Werror=shift-count-overflow -Werror=shorten-64-to-32)  # size_t has 32 bits here

# from_kit(TARGET ARCHIVE...)
function(from_kit target)
  list(TRANSFORM ARGN REPLACE ".+" "${WEB_KIT}/lib/lib\\0.a")
  add_library(${target} INTERFACE IMPORTED GLOBAL)
  target_link_libraries(${target} INTERFACE ${ARGN})
endfunction()

from_kit(fmt::fmt fmt)
from_kit(ICU::i18n icu_i18n icu_common icu_data)
from_kit(ZLIB::ZLIB zlib)
from_kit(OpenSSL::Crypto sodium)
from_kit(PkgConfig::BULLET bullet)
from_kit(PkgConfig::FREETYPE freetype zlib)
from_kit(PkgConfig::IMGUI imgui)
from_kit(stb stb)
foreach(target ICU::uc asio OpenSSL::SSL PkgConfig::SDL2 X11 PkgConfig::OPENAL GLESv2 Threads::Threads PkgConfig::SQLITE PkgConfig::MONGOC)
  from_kit(${target})
endforeach()
target_compile_definitions(fmt::fmt INTERFACE FMT_SHARED)  # as natively, where the precompiled headers expect it

# CMake knows this only of platforms that it knows.
set(CMAKE_CXX_LINK_LIBRARY_USING_WHOLE_ARCHIVE "-Wl,--whole-archive" "<LINK_ITEM>" "-Wl,--no-whole-archive")
set(CMAKE_CXX_LINK_LIBRARY_USING_WHOLE_ARCHIVE_SUPPORTED ON)
