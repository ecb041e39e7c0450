// Hidden files hold keys, passwords and histories. No project needs them, and none gets them through a link.
import { relative, sep } from "node:path"

/** Where package managers keep what they install. */
const PACKAGE_STORES = [".pnpm", ".yarn"]

const isHidden = (name: string) => name.startsWith(".") && name !== ".." && !PACKAGE_STORES.includes(name)

/** Whether the way from the folder down to the path leads through a hidden name. */
export const isHiddenBelow = (folder: string, path: string) => relative(folder, path).split(sep).some(isHidden)
