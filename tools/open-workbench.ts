// What `npm start` ends in: the application in its window, and without a display the workbench's address for a browser.

import type { AddressInfo } from "node:net"
import { say } from "../cli/language.ts"
import { codeOf } from "../contracts/failure.ts"
import { hasDisplay } from "../desktop/shell/system/dialogs.ts"
import { handToSystem } from "../service/base/processes/hand-to-system.ts"

/** The window layer's dialogs and links are those of Linux: other systems get the browser. */
export async function main(args: string[]): Promise<number> {
  const hasWindow = process.platform === "linux" && hasDisplay() && !args.includes("--browser")
  await (hasWindow ? openApplication(args) : openInBrowser())
  return 0
}

async function openApplication(args: string[]): Promise<void> {
  const { launch } = await import("../desktop/launch.ts")
  if (!(await launch(args))) return
  console.log(
    say(
      "澄幕已打开。关闭窗口后它仍为 agent 服务；按 Ctrl-Q（或在这里按 Ctrl-C）退出。",
      "Sorvane is open. It goes on serving agents when its window is closed; Ctrl-Q, or Ctrl-C here, quits it.",
    ),
  )
  process.once("SIGINT", () => setTimeout(tellOfQuestion, 1500).unref())
  await offerExample()
}

/** With tasks in the queue a quit asks first, in a dialog that someone who looks at the terminal may not see. */
function tellOfQuestion(): void {
  console.log(
    say(
      "正在退出。若有任务未完成，请回答弹出的询问；再按一次 Ctrl-C 立即退出。",
      "Quitting. If tasks are unfinished, a dialog asks what to do with them; another Ctrl-C quits at once.",
    ),
  )
}

async function openInBrowser(): Promise<void> {
  const { originOf, runningWorkbench } = await import("../cli/open/browser-workbench.ts")
  const running = await runningWorkbench()
  const origin = running ?? originOf(await serve())
  if (running) console.log(say(`工作台已在运行：${origin}`, `The workbench is already running at ${origin}`))
  else console.log(say(`工作台：${origin}\n按 Ctrl-C 停止。`, `The workbench is at ${origin}\nCtrl-C stops it.`))
  if (!(await handToSystem(origin))) console.log(say("请在浏览器中打开这个地址。", "Open this address in a browser."))
}

/** Answers the port. */
async function serve(): Promise<number> {
  const { startServer } = await import("../service/api/http/server.ts")
  const { httpServer } = await startServer({ announce: false }).catch(error => {
    if (codeOf(error) !== "EADDRINUSE") throw error
    return startServer({ announce: false, port: 0 })
  })
  await offerExample()
  return (httpServer.address() as AddressInfo).port
}

/** It is compiled while the page opens. */
async function offerExample(): Promise<void> {
  try {
    const { listJobs } = await import("../service/workspace/jobs/job-store.ts")
    if ((await listJobs()).length) return
    const { exampleWork } = await import("./example-film.ts")
    const { jobService } = await import("../service/tasks/job-service.ts")
    await jobService.enqueue((await exampleWork()).id, { fromStoryboard: true, compileOnly: true })
  } catch (error) {
    const { message } = error as Error
    console.error(say(`没能添加示例作品：${message}`, `The example work could not be added: ${message}`))
  }
}
