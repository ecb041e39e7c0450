// The system's own dialog for choosing a project folder.
import { execFile } from "node:child_process"
import { promisify } from "node:util"
import { failure } from "../../contracts/failure.ts"

const PROMPT = "选择视频工程文件夹"

const WINDOWS_DIALOG = [
  // Or a folder with a Chinese name comes back in the console's code page.
  "[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false",
  "Add-Type -AssemblyName System.Windows.Forms",
  "$dialog = New-Object System.Windows.Forms.FolderBrowserDialog",
  "$dialog.Description = 'Select video project folder'",
  "if ($dialog.ShowDialog() -eq [System.Windows.Forms.DialogResult]::OK) { [Console]::Write($dialog.SelectedPath) }",
  "$dialog.Dispose()",
].join("; ")

type Exit = { code?: unknown; stderr?: string }
type Picker = { program: string; args: string[]; wasCancelled(exit: Exit): boolean }

const PICKERS: Partial<Record<NodeJS.Platform, Picker>> = {
  darwin: {
    program: "osascript",
    args: ["-e", `POSIX path of (choose folder with prompt "${PROMPT}")`],
    wasCancelled: ({ stderr = "" }) => stderr.includes("(-128)"),
  },
  win32: {
    program: "powershell.exe",
    args: ["-NoProfile", "-NonInteractive", "-STA", "-Command", WINDOWS_DIALOG],
    wasCancelled: () => false,
  },
}

const ZENITY: Picker = {
  program: "zenity",
  args: ["--file-selection", "--directory", `--title=${PROMPT}`],
  // It ends with the same code when it has no display to show anything on.
  wasCancelled: ({ code, stderr = "" }) => code === 1 && !/(cannot|failed to) open display/i.test(stderr),
}

const OPTIONS = { encoding: "utf8", maxBuffer: 64 * 1024, windowsHide: true } as const

type System = {
  platform?: NodeJS.Platform
  execute?: (program: string, args: string[], options: typeof OPTIONS) => Promise<{ stdout: string }>
}

/** Null when the user changed their mind. */
export async function selectExternalRemotionDirectory(system: System = {}): Promise<string | null> {
  const { platform = process.platform, execute = promisify(execFile) } = system
  const { program, args, wasCancelled } = PICKERS[platform] ?? ZENITY
  try {
    const { stdout } = await execute(program, args, OPTIONS)
    return stdout.replace(/\r?\n$/, "") || null
  } catch (cause) {
    if (wasCancelled(cause as Exit)) return null
    throw failure("EXTERNAL_DIRECTORY_PICKER_UNAVAILABLE", { status: 400, cause })
  }
}
