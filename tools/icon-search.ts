// Looks up built-in icons by a word in English or Chinese.
import { findIcons } from "../service/assets/media-service.ts"

export function main(args: string[]): number {
  const query = args.join(" ").trim()
  if (!query) {
    console.error('用法：node tools/run.mjs icon-search "关键词"')
    return 2
  }
  console.log(JSON.stringify(findIcons(query, 20), null, 2))
  return 0
}
