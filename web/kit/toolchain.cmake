# Compiles to WebAssembly with the kit that the script `make` leaves in the folder WEB_KIT.
set(CMAKE_SYSTEM_NAME Generic)
set(CMAKE_SYSTEM_PROCESSOR wasm32)
set(CMAKE_TRY_COMPILE_PLATFORM_VARIABLES WEB_KIT)
set(CMAKE_TRY_COMPILE_TARGET_TYPE STATIC_LIBRARY)
set(EMSCRIPTEN ON)

set(CMAKE_C_COMPILER ${WEB_KIT}/bin/emcc)
set(CMAKE_CXX_COMPILER ${WEB_KIT}/bin/em++)
set(CMAKE_AR /usr/bin/llvm-ar-19)
set(CMAKE_RANLIB /usr/bin/llvm-ranlib-19)

# The kit's C++ library exists only with these exceptions. Tail calls would keep out iPhones before iOS 18.2: nothing needs
# them as long as no coroutine hands over to another in its `await_suspend`.
set(CMAKE_CXX_FLAGS_INIT "-fwasm-exceptions")
