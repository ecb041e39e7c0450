// Starts the process of a task and follows it to its end. This side is the launcher, a serving process.
import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process"
import { readFileSync } from "node:fs"
import { chmod, mkdir } from "node:fs/promises"
import { join } from "node:path"
import { StringDecoder } from "node:string_decoder"
import { errorSaying, failure, sourceSentence } from "../../contracts/failure.ts"
import { appDir } from "../base/disk/paths.ts"
import { checkClaim } from "../base/processes/process-record.ts"
import {
  birth,
  cancelledLaunches,
  type ProcessEntry,
  type ProcessRecord,
  processRecordFile,
  readProcessRecord,
  saveProcessRecord,
  startingLaunches,
  taskTempDir,
  withoutRegistration,
} from "../base/processes/process-tree.ts"

export interface LaunchRequest {
  /** The module to run. */
  entry: string
  args: string[]
  env: NodeJS.ProcessEnv
  kind: "task" | "verification"
  /** Whether the error output is wanted. */
  stderr: boolean
}

/** A child process, or whatever the desktop shell starts in its place. */
export interface LaunchedProcess {
  /** Absent until the process has started. */
  pid?: number
  /** Whether it leads a process group of its own. */
  ownGroup?: boolean
  stderr?: { on(event: "data", listener: (chunk: Buffer | string) => void): unknown } | null
  connected: boolean
  send(message: unknown, callback?: (error: Error | null) => void): boolean
  kill(signal?: NodeJS.Signals): boolean
  unref(): void
  on(event: string, listener: (...args: any[]) => void): unknown
  once(event: string, listener: (...args: any[]) => void): unknown
}

export type TaskLauncher = (request: LaunchRequest) => LaunchedProcess

interface RenderWorkerHost {
  connect(child: LaunchedProcess): unknown
}

const FAILURE_TEXT_LIMIT = 4000

let installedLauncher: TaskLauncher | undefined
let renderHost: RenderWorkerHost | undefined

/** The desktop shell's way to start processes, in editions that may not start the application's executable. */
export function setTaskLauncher(launcher: TaskLauncher | undefined): void {
  installedLauncher = launcher
}

export const taskLauncher = () => installedLauncher

/** What draws the frames of tasks when the renderer is the desktop application itself. */
export function setRenderWorkerHost(host: RenderWorkerHost | undefined): void {
  renderHost = host
}

export function connectRenderWorker(child: LaunchedProcess): void {
  if (!renderHost) throw new Error("Electron renderer requires the desktop main process as its render host")
  renderHost.connect(child)
}

/** Starts a child that outlives the task it is started from. */
export function spawnUnregistered(command: string, args: string[], options: SpawnOptions): ChildProcess {
  return withoutRegistration(() => spawn(command, args, options))
}

/** `done` resolves when the task succeeded; its failure carries a code that tells a report from a disappearance. */
export async function launchTaskProcess(
  id: string,
  options: object,
  onProgress: (value: unknown) => void,
  token?: string,
): Promise<{ child: LaunchedProcess; done: Promise<void> }> {
  const { isElectronRenderer } = await import("../render/renderer/electron-renderer.ts")
  const drawsInShell = isElectronRenderer()
  if (drawsInShell && !renderHost) {
    throw new Error("Electron renderer requires the desktop main process as its render host")
  }
  const record = await readProcessRecord(id)
  checkClaim(record, token)
  const temporary = await createTaskTemp(id)

  const child = startWorker([id, token ?? ""], temporary, drawsInShell)
  const done = follow(child, { id, options, onProgress, record, drawsInShell })
  done.catch(() => {}) // may fail before the caller has got hold of it
  return { child, done }
}

async function createTaskTemp(id: string): Promise<string> {
  const folder = taskTempDir(id)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await chmod(folder, 0o700)
  return folder
}

function startWorker(task: string[], temporary: string, drawsInShell: boolean): LaunchedProcess {
  const entry = join(appDir(), "dist", "service", "production", "task-worker.js")
  const args = ["--task-worker", ...task]
  const env = { ...process.env, TMPDIR: temporary, TMP: temporary, TEMP: temporary, PXN_TASK_TMP: temporary }
  if (installedLauncher) return installedLauncher({ entry, args, env, kind: "task", stderr: true })

  const ownGroup = process.platform !== "win32"
  const child = spawn(process.execPath, [entry, ...args], {
    env: { ...env, SORVANE_PLAIN_RUNTIME: "1" },
    detached: ownGroup,
    stdio: ["ignore", "ignore", "pipe", "ipc"],
    serialization: drawsInShell ? "advanced" : "json",
  })
  return Object.assign(child, { ownGroup }) as LaunchedProcess
}

interface Task {
  id: string
  options: object
  onProgress: (value: unknown) => void
  record: ProcessRecord | undefined
  drawsInShell: boolean
}

function follow(child: LaunchedProcess, { id, options, onProgress, record, drawsInShell }: Task): Promise<void> {
  return new Promise((resolve, reject) => {
    let said = ""
    let code = "TASK_INTERRUPTED"
    /** What the production's own failure was. */
    let detail: unknown
    let isDone = false
    let isRecorded = false

    const forget = () => {
      if (startingLaunches.get(id) === child) startingLaunches.delete(id)
    }
    /** A process that cannot do its task, or not be found again, must not stay. */
    const abandon = (error: unknown) => {
      forget()
      child.kill("SIGKILL")
      reject(error)
    }
    const recordOnce = () => {
      if (isRecorded || child.pid === undefined) return
      isRecorded = true
      forget()
      try {
        if (record) recordWorker(record, child)
      } catch (error) {
        abandon(error)
      }
    }
    const send = (message: object, onFailure: (error: Error) => void) => {
      try {
        child.send(message, error => error && onFailure(error))
      } catch (error) {
        onFailure(error as Error)
      }
    }

    child.on("error", error => {
      forget()
      reject(error)
    })
    child.once("exit", exitCode => {
      forget()
      const settle = () => {
        if (isDone && exitCode === 0) resolve()
        else reject(errorSaying(said || sourceSentence("TASK_PROCESS_ENDED"), { code, detail }))
      }
      // The end can be seen before the last messages are.
      if (exitCode === 0 && !isDone) setImmediate(settle)
      else settle()
    })

    const decoder = new StringDecoder("utf8")
    child.stderr?.on("data", chunk => {
      said = (said + (typeof chunk === "string" ? chunk : decoder.write(chunk))).slice(-FAILURE_TEXT_LIMIT)
    })

    child.once("spawn", recordOnce)
    child.on("message", message => {
      switch (message?.type) {
        case "ready":
          recordOnce()
          if (cancelledLaunches.has(child)) child.kill("SIGKILL")
          else send({ type: "produce", options, terminalAck: true }, abandon)
          return
        case "progress":
          return onProgress(message.message)
        case "progress-state":
          return onProgress(message.value)
        case "schedule-verification":
          if (message.id === id) void scheduleVerification(id, message.compilationToken)
          return
        case "done":
          isDone = true
          break
        case "error":
          said = String(message.message ?? "")
          detail = message.detail
          code = message.code === "VIDEO_EXPORT_PREFLIGHT_FAILED" ? message.code : "TASK_FAILED"
          break
        default:
          return
      }
      // A last message can still arrive when the channel has closed behind it.
      if (child.connected) send({ type: "done-ack" }, () => {})
    })

    if (child.pid === undefined) startingLaunches.set(id, child)
    else recordOnce()
    if (drawsInShell) {
      try {
        connectRenderWorker(child)
      } catch (error) {
        abandon(error)
      }
    }
  })
}

/** Known from its first moment, so that no crash of this process can leave it unfound. */
function recordWorker({ jobId, token, owner, promise }: ProcessRecord, { pid, ownGroup }: LaunchedProcess): void {
  const file = processRecordFile(jobId)
  // A launch that was given up while it started must not touch the registration that followed it.
  if (JSON.parse(readFileSync(file, "utf8")).token !== token) throw failure("TASK_OWNER_CHANGED")
  const group = ownGroup === true
  const worker: ProcessEntry = { pid: pid!, birth: birth(pid!), group, ...(group && { pgid: pid }), kind: "worker" }
  saveProcessRecord(file, { jobId, token, owner, promise, entries: [worker] })
}

/** From here, because the check lives longer than the task and its temporary folder. */
async function scheduleVerification(id: string, compilationToken: string): Promise<void> {
  try {
    const { scheduleJobVerification } = await import("./job-verification.ts")
    await scheduleJobVerification(id, compilationToken)
  } catch (error) {
    console.error("后台画面检查启动失败：", error)
  }
}
