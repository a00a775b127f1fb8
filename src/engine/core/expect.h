#pragma once
// For what only a mistake of our own can break. The preset `dev` (./test, tools/play) stops there and says what was
// wrong and who called; players' builds don't ask. What comes from outside is checked where it enters, never with
// these.
//
//   Expect(row < m_Rows.size(), "a row that was never made");
namespace engine {

bool OnMainThread();  // the one that the program began on

// For tests whose main thread waits for others: the thread that holds this counts as the main thread. One at a time.
class AsMainThread {
 public:
  AsMainThread();
  ~AsMainThread();
  AsMainThread(const AsMainThread&) = delete;
};

#ifdef NDEBUG
inline void Expect(bool, const char*) {}
inline void ExpectMainThread(const char*) {}
#else
[[noreturn]] void StopAtMistake(const char* text, const char* detail = "");
inline void Expect(bool holds, const char* text) {
  if (!holds) [[unlikely]]
    StopAtMistake(text);
}
void ExpectMainThread(const char* what);  // "an event"
#endif

}  // namespace engine
