#include "gl_calls.h"

#include <GLES3/gl3.h>
#include <dlfcn.h>

#include <string_view>

long glCalls = 0;

static bool Rasterises(std::string_view name) {
  return name.starts_with("glDrawElements") || name.starts_with("glDrawArrays") || name == "glClear" ||
         name == "glBlitFramebuffer" || name == "glGenerateMipmap" || name == "glFinish";
}

template <class Result, class... Arguments> using Function = Result (*)(Arguments...);

template <class Result, class... Arguments>
static Function<Result, Arguments...> Behind(Function<Result, Arguments...>, const char* name) {
  if (Rasterises(name)) return [](Arguments...) { return Result(); };
  return reinterpret_cast<Function<Result, Arguments...>>(dlsym(dlopen("libGLESv2.so.2", RTLD_LAZY), name));
}
static Function<const GLubyte*, GLenum> Behind(Function<const GLubyte*, GLenum>, const char*) {  // glGetString
  return [](GLenum) { return reinterpret_cast<const GLubyte*>("a card that takes no time"); };
}

#define GL_FUNCTION(Result, name, parameters, arguments) \
  extern "C" Result name parameters {                    \
    static const auto behind = Behind(name, #name);      \
    ++glCalls;                                           \
    return behind arguments;                             \
  }
#include "gl_functions.inc"  // all that <GLES3/gl3.h> declares, listed by CMake
