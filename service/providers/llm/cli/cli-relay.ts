// What an agent tool or its installer says, on its way to the page: line by line, without anything that is a secret.
import { StringDecoder } from "node:string_decoder"
import { stripVTControlCharacters } from "node:util"

const BUFFER_LIMIT = 16_384

/** The names under which a credential is passed. */
export const SECRET_NAME = /(?:access|refresh|id)[_-]?token|api[_-]?key|authorization/i
const SECRET_VALUE = new RegExp(`((?:${SECRET_NAME.source})\\s*(?:["']\\s*)?[:=]\\s*["']?)[^\\s"'&,}]+`, "gi")

/** Window titles and links; the platform's own removal stumbles over the blanks in them. */
const TERMINAL_COMMAND = /\x1b\][^\x07\x1b\n]*(?:\x07|\x1b\\)/g

export const withoutControls = (text: string) => stripVTControlCharacters(text.replace(TERMINAL_COMMAND, ""))

export function loginOutput(text: string): string {
  return withoutControls(text)
    .replace(/Bearer\s+[^\s"']+/gi, "Bearer [redacted]")
    .replace(SECRET_VALUE, "$1[redacted]")
}

interface RelayOptions {
  onText: (text: string) => void
  /** Said in place of output that has no end. */
  tooLong: string
  /** Sees every piece unmasked, before it is passed on. */
  onRaw?: (text: string) => void
  /** Sees the unfinished line after every chunk, and answers true to have it passed on now. */
  onTail?: (tail: string) => boolean | undefined
}

/** For one stream. A line is held back until it is whole, because half a line may hide that a secret follows. */
export function createLineRelay({ onText, tooLong, onRaw, onTail }: RelayOptions) {
  const decoder = new StringDecoder("utf8")
  let buffer = ""

  function pass(text: string, lineEnd = ""): void {
    onRaw?.(text)
    onText(loginOutput(text) + lineEnd)
  }
  function passTail(): void {
    if (buffer) pass(buffer)
    buffer = ""
  }
  return {
    write(chunk: Buffer | string): void {
      buffer += decoder.write(chunk)
      if (buffer.length > BUFFER_LIMIT) {
        buffer = ""
        onText(tooLong)
      }
      const lines = buffer.split(/\r?\n/)
      buffer = lines.pop()!
      for (const line of lines) pass(line, "\n")
      if (onTail?.(buffer)) passTail()
    },
    end(): void {
      buffer += decoder.end()
      passTail()
    },
  }
}
