// One application for a data folder. Who holds the socket is the one; every other start hands it its arguments.

import { randomUUID } from "node:crypto"
import { once } from "node:events"
import { readFileSync, realpathSync, rmSync } from "node:fs"
import { connect, createServer, type Socket } from "node:net"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { setTimeout as delay } from "node:timers/promises"
import { codeOf } from "../../../contracts/failure.ts"
import { sha256 } from "../../../service/base/disk/digest.ts"
import { replaceFileSync } from "../../../service/base/disk/replace-file.ts"

const PATIENCE_MS = 30_000
const MAX_MESSAGE = 1024 * 1024
const TAKEN = "taken"

/** Anybody on the machine can reach the socket; only the owner of the folder can read this. */
const keyFile = (data: string) => join(data, "instance.key")

function socketName(data: string): string {
  const name = `sorvane-${sha256(realpathSync(data)).slice(0, 32)}`
  if (process.platform === "linux") return `\0${name}`
  return process.platform === "win32" ? `\\\\.\\pipe\\${name}` : join(data, "instance.sock")
}

/** `receive` answers false while the application is quitting: the other start then waits, and takes its place. */
export async function lockInstance(data: string, args: string[], receive: (args: string[]) => boolean) {
  const name = socketName(data)
  for (const deadline = Date.now() + PATIENCE_MS; Date.now() < deadline; await delay(50)) {
    if (await hold(name, data, receive)) return true
    try {
      if (await handOver(name, data, args)) return false
    } catch (error) {
      // A socket that is a file outlives a killed application.
      if (codeOf(error) === "ECONNREFUSED" && process.platform === "darwin") rmSync(name, { force: true })
    }
  }
  throw new Error("The application is running already, and does not answer")
}

async function hold(name: string, data: string, receive: (args: string[]) => boolean): Promise<boolean> {
  const key = randomUUID()
  const server = createServer({ allowHalfOpen: true }, socket => hear(socket, key, receive))
  try {
    await once(server.listen(name), "listening")
  } catch (error) {
    if (codeOf(error) === "EADDRINUSE") return false
    throw error
  }
  replaceFileSync(keyFile(data), key, { mode: 0o600 })
  return true
}

function hear(socket: Socket, key: string, receive: (args: string[]) => boolean): void {
  let message = ""
  socket.setEncoding("utf8").on("error", () => {})
  socket.on("data", part => {
    message += part
    if (message.length > MAX_MESSAGE) socket.destroy()
  })
  socket.on("end", () => {
    const [given, ...args] = message.split("\0")
    socket.end(given === key && receive(args) ? TAKEN : "")
  })
}

/** A key that is still that of the last run is refused, and read again at the next attempt. */
async function handOver(name: string, data: string, args: string[]): Promise<boolean> {
  const socket = connect(name)
  try {
    await once(socket, "connect")
    socket.setTimeout(PATIENCE_MS, () => socket.destroy())
    socket.end([readFileSync(keyFile(data), "utf8"), ...args].join("\0"))
    return (await text(socket)) === TAKEN
  } finally {
    socket.destroy()
  }
}
