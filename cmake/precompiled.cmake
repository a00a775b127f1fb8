# Most of a file's time goes into headers that all files share, so these are compiled once: precompiled/engine.h for
# the lower floors, precompiled/game.h for the light ones. Sources still include what they use; `./test long` sees to it.
#
# CMake's own support would cost the compiler cache: a precompiled header holds the paths of its checkout. So each
# checkout makes its own, and the cache goes by the checksum of the preprocessed text beside it.

if(CMAKE_BUILD_TYPE STREQUAL "Dev")
  set(LIGHT_OPTIONS -O0)
else()
  set(LIGHT_OPTIONS -O1)
endif()

function(precompile name)
  string(TOUPPER "${CMAKE_BUILD_TYPE}" type)
  separate_arguments(flags UNIX_COMMAND "${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_${type}}")
  get_directory_property(options COMPILE_OPTIONS)
  set(header ${CMAKE_SOURCE_DIR}/cmake/precompiled/${name}.h)
  set(made ${CMAKE_BINARY_DIR}/${name}.pch)
  set(compile ${CMAKE_CXX_COMPILER} -std=c++20 ${flags} ${options} ${ARGN} -DFMT_SHARED -I${CMAKE_SOURCE_DIR}/src
      -fmacro-prefix-map=${CMAKE_SOURCE_DIR}/= -x c++-header ${header})
  add_custom_command(OUTPUT ${made} DEPENDS ${header} DEPFILE ${made}.d COMMENT "Precompiling ${name}.h" VERBATIM
                     COMMAND ${compile} -E -dD | sed "s|${CMAKE_SOURCE_DIR}/||" | sha256sum > ${made}.sum
                     COMMAND ${compile} -fpch-instantiate-templates -MD -MF ${made}.d -o ${made})
  add_custom_target(precompiled_${name} DEPENDS ${made})
endfunction()

if(UNITY)
  precompile(engine)
  precompile(game ${LIGHT_OPTIONS})
endif()

function(use_precompiled target files)
  set(name engine)
  set(options "")
  if(ARGN STREQUAL "LIGHT")
    set(name game)
    set(options ${LIGHT_OPTIONS})
  endif()
  if(TARGET precompiled_${name})
    list(APPEND options -include-pch ${CMAKE_BINARY_DIR}/${name}.pch)
    set_source_files_properties(${files} PROPERTIES OBJECT_DEPENDS ${CMAKE_BINARY_DIR}/${name}.pch)
    add_dependencies(${target} precompiled_${name})
  endif()
  set_source_files_properties(${files} PROPERTIES COMPILE_OPTIONS "${options}")
endfunction()
