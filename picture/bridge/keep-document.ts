import { writeErrorLine } from "./console-lines.ts"

type Destination = { url: string; sameDocument: boolean }

const DENIED = "CODE_SCENE_PERMISSION_DENIED"

/** Refuses what would end the document in which all scenes stand. `authorOf` reads a stack trace. */
export function keepDocument(authorOf: (stack: string) => string | null): void {
  const ending = [
    ["document", Document.prototype, ["open", "write", "writeln"]],
    ["history", History.prototype, ["back", "forward", "go"]],
    ["window", window, ["close", "stop"]],
  ] as const

  ;(window as any).navigation?.addEventListener("navigate", (event: Event & { destination: Destination }) => {
    const { url, sameDocument } = event.destination
    if (sameDocument || event.defaultPrevented) return
    event.preventDefault()
    const { stack = "" } = Error()
    writeErrorLine({ sceneId: authorOf(stack), code: DENIED, message: `navigate-to 拒绝 ${url.slice(0, 120)}`, stack })
  })

  for (const [name, owner, methods] of ending) {
    for (const method of methods) {
      const own = Reflect.get(owner, method)
      Reflect.set(owner, method, function (this: unknown, ...args: unknown[]) {
        // Libraries write into documents that they have made themselves.
        if (this instanceof Document && this !== document) return Reflect.apply(own, this, args)
        const error = Error(`${DENIED}: 幕代码不能访问 ${name}.${method}`)
        const { message, stack = "" } = error
        // In a timer nobody would catch it.
        writeErrorLine({ sceneId: authorOf(stack), code: DENIED, message, stack })
        throw error
      })
    }
  }
}
