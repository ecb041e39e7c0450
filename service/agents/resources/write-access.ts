import { currentChannel } from "../../base/channel.ts"
import { workspaceDir } from "../../base/disk/paths.ts"

/**
 * The works lie outside the project that an agent was started in, and its own file tools may be refused there. In the
 * store's edition it has copies of them instead.
 */
export function writeAccess(): string {
  if (currentChannel() === "mas") return ""
  const folder = JSON.stringify(workspaceDir())
  return `你的文件工具写不了工作区时，请用户这样启动你：codex --add-dir ${folder}、claude --add-dir ${folder} 或 gemini --include-directories ${folder}。`
}
