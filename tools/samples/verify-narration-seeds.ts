// The seed gate as a command; with --require-all a machine without seeds fails it, as packing needs.
import { verifyNarrationSeeds } from "../../service/samples/seed-lock.ts"
import { statusOf } from "./command.ts"

export const main = (args: string[]) =>
  statusOf(async () => {
    if (args.some(arg => arg !== "--require-all")) throw new Error(`未知参数：${args.join(", ")}`)
    await verifyNarrationSeeds({ allowEmpty: !args.length })
  })
