// What `npm start` ends in: the workbench is served, and opened where there is a browser to open it in.
import type { AddressInfo } from "node:net"
import { say } from "../cli/language.ts"
import { originOf, runningWorkbench } from "../cli/open/browser-workbench.ts"
import { handToSystem } from "../cli/open/hand-to-system.ts"
import { startServer } from "../service/api/http/server.ts"
import { codeOf } from "../service/base/messages/failure.ts"
import { jobService } from "../service/tasks/job-service.ts"
import { listJobs } from "../service/workspace/jobs/job-store.ts"
import { exampleWork } from "./example-film.ts"

export async function main(): Promise<number> {
  const running = await runningWorkbench()
  const origin = running ?? (await serve())
  if (running) console.log(say(`工作台已在运行：${origin}`, `The workbench is already running at ${origin}`))
  else console.log(say(`工作台：${origin}\n按 Ctrl-C 停止。`, `The workbench is at ${origin}\nCtrl-C stops it.`))
  if (!(await handToSystem(origin))) console.log(say("请在浏览器中打开这个地址。", "Open this address in a browser."))
  return 0
}

async function serve(): Promise<string> {
  const { httpServer } = await startServer({ announce: false }).catch(error => {
    if (codeOf(error) !== "EADDRINUSE") throw error
    return startServer({ announce: false, port: 0 })
  })
  await offerExample().catch(({ message }) =>
    console.error(say(`没能添加示例作品：${message}`, `The example work could not be added: ${message}`)),
  )
  return originOf((httpServer.address() as AddressInfo).port)
}

/** It is compiled while the browser opens. */
async function offerExample(): Promise<void> {
  if ((await listJobs()).length) return
  jobService.enqueue((await exampleWork()).id, { fromStoryboard: true, compileOnly: true, onProgress() {} })
}
