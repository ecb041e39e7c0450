/** Code for a page, bundled by tools/build/page-code.mjs. */
declare module "*?page" {
  /** The text of an expression that runs the module and has its exports. The module knows the argument as `given`. */
  const code: (given?: object) => string
  export default code
}
