// Injected into every scene bundle after the shim. WebAssembly starts from the bytes that a library carries; libraries
// that look for the streaming forms first fall back to those.
export const WebAssembly = /* @__PURE__ */ (() =>
  Object.freeze(
    Object.create((globalThis as any).WebAssembly, {
      instantiateStreaming: { value: undefined },
      compileStreaming: { value: undefined },
    }),
  ))()
