// The functions that clang 19 calls for setjmp. Emscripten 3.1.6 has them under other names only.
struct Jump {
  const void* Invocation;
  unsigned Label;
};

void __wasm_setjmp(struct Jump* jump, unsigned label, const void* invocation) {
  jump->Invocation = invocation;
  jump->Label = label;
}

unsigned __wasm_setjmp_test(struct Jump* jump, const void* invocation) {
  return jump->Invocation == invocation ? jump->Label : 0;
}
