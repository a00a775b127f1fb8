#include "gl_calls.h"

#include <GLES3/gl3.h>
#include <dlfcn.h>

#include <ctime>
#include <string_view>

long glCalls = 0;
double glMillisecondsOfTheCard = 0;

static double ThreadMilliseconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

// A driver without a card writes zeros all over a new texture or target.
class CardsTime {
 public:
  // A start of 0 marks a call that isn't timed, and the destructor then adds nothing.
  explicit CardsTime(bool counts) : m_Start(counts ? ThreadMilliseconds() : 0) {}
  ~CardsTime() {
    if (m_Start > 0) glMillisecondsOfTheCard += ThreadMilliseconds() - m_Start;
  }

 private:
  double m_Start;
};

static bool Rasterises(std::string_view name) {
  return name.starts_with("glDrawElements") || name.starts_with("glDrawArrays") || name == "glClear" ||
         name == "glBlitFramebuffer" || name == "glGenerateMipmap" || name == "glFinish";
}

template <class Result, class... Arguments> using Function = Result (*)(Arguments...);

template <class Result, class... Arguments>
static Function<Result, Arguments...> Behind(Function<Result, Arguments...>, const char* name) {
  // Result() is zero for numbers and pointers, and is also valid for void.
  if (Rasterises(name)) return [](Arguments...) { return Result(); };
  return reinterpret_cast<Function<Result, Arguments...>>(dlsym(dlopen("libGLESv2.so.2", RTLD_LAZY), name));
}
// For this signature the plain function wins over the template, so the name isn't looked up at
// all.
static Function<const GLubyte*, GLenum> Behind(Function<const GLubyte*, GLenum>, const char*) {  // glGetString
  return [](GLenum) { return reinterpret_cast<const GLubyte*>("a card that takes no time"); };
}

// `behind` is static, so each function is looked up once, at its first call. "Storage" finds names
// such as glTexStorage2D and glRenderbufferStorage.
#define GL_FUNCTION(Result, name, parameters, arguments)                                             \
  extern "C" Result name parameters {                                                                \
    static const auto behind = Behind(name, #name);                                                  \
    static const bool allocates = std::string_view(#name).find("Storage") != std::string_view::npos; \
    const CardsTime time(allocates);                                                                 \
    ++glCalls;                                                                                       \
    return behind arguments;                                                                         \
  }
#include "gl_functions.inc"  // all that <GLES3/gl3.h> declares, listed by CMake
