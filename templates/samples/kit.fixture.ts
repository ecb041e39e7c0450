import type { TestContext } from "node:test"

/** What a kit declares and a scene would bring. Only for one test: the kits' tests share a process. */
export function provide(t: TestContext, name: string, value: unknown) {
  Object.assign(globalThis, { [name]: value })
  t.after(() => Reflect.deleteProperty(globalThis, name))
}
