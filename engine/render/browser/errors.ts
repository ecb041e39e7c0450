/** What a page threw, as an error of ours: the same name, message, stack and code. */
export type PageFailure = { name?: string; message: string; stack?: string; code?: unknown }

export function errorFromPage(failure: PageFailure): Error {
  const error = new Error(failure.message)
  if (failure.name && failure.name !== "Error") error.name = failure.name
  if (failure.stack) error.stack = failure.stack
  if (typeof failure.code === "string") Object.assign(error, { code: failure.code })
  return error
}

type ExceptionDetails = {
  text: string
  url?: string
  lineNumber: number
  columnNumber: number
  exception?: { subtype?: string; className?: string; description?: string; value?: unknown }
}

/** From `exceptionDetails` of DevTools, where the message is only to be had out of the stack's text. */
export function errorFromException({ text, exception }: ExceptionDetails): Error {
  if (exception?.subtype !== "error" || !exception.description) {
    return new Error(String(exception?.description ?? exception?.value ?? text))
  }
  const stack = exception.description
  const frames = stack.search(/\n {4}at /)
  const head = frames < 0 ? stack : stack.slice(0, frames)
  const name = /^([\w.$]*Error): /.exec(head)?.[1]
  return errorFromPage({ name, message: name ? head.slice(name.length + 2) : head, stack })
}
