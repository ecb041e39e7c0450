// Keeps the parameters in templates/scenes/index.json as the templates declare them.
import { syncTemplateIndex } from "../../service/scenes/code/template-meta.ts"

/**
 * With --check a difference ends in exit code 1; without it, a difference is reported as an update
 * and counts as success.
 */
export async function main(args: string[]) {
  const check = args.includes("--check")
  try {
    const { changed, templates } = await syncTemplateIndex({ check })
    if (check && changed) {
      console.error("index.json 的 params 与 TSX meta 不一致：请运行 node tools/run.mjs template-meta 同步")
      return 1
    }
    console.log(`${templates} 个模板：${changed ? "已更新 index.json" : "params 已同步"}`)
    return 0
  } catch (error) {
    // A failure shares exit code 1 with a difference; only the message tells them apart.
    console.error((error as Error).message)
    return 1
  }
}
