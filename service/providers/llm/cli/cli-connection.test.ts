// Finding, installing and signing in to the agent tools, with shell scripts in their places.
import assert from "node:assert/strict"
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { beforeEach, test } from "node:test"
import { until } from "../../../agents/runs/stand-in.fixture.ts"
import { scratchWorkspace } from "../../../api/http/server.fixture.ts"
import { aiCacheDir } from "../../../base/disk/paths.ts"
import { isRunning } from "../../../base/processes/process-table.ts"
import { toolAddresses } from "./cli-addresses.ts"
import { inspectAgentCli } from "./cli-inspect.ts"
import { type InstallOptions, startCliInstall } from "./cli-install.ts"
import { startCliLogin } from "./cli-login.ts"
import { loginOutput } from "./cli-relay.ts"
import { openLoginBrowser } from "./login-browser.ts"
import { STATUSES } from "./recorded.fixture.ts"

const home = scratchWorkspace()
const bin = join(home, "bin")
const { PATH } = process.env
/**
 * The scripts stand first in PATH, so they are found before tools that are really installed.
 */
const program = (name: string, script: string) =>
  writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
let output: string
/**
 * Both output streams end up in this one string, which is emptied before each test.
 */
const onOutput = (text: string) => void (output += text)
/**
 * Options come last and can override the confirmation. A refused request rejects here, while an
 * installation that started and failed resolves with ok false.
 */
const install = async (provider: string, options?: InstallOptions) =>
  (await startCliInstall(provider, { confirmed: true, onOutput, ...options })).done

// PATH and HOME are set anew because tests change PATH: one installation appends a folder to it,
// and another test cuts it down to bin alone.
beforeEach(() => {
  rmSync(bin, { recursive: true, force: true })
  mkdirSync(bin)
  Object.assign(process.env, { PATH: `${bin}:${PATH}`, HOME: home })
  output = ""
})

test("signed in, signed out and unknown are told apart", async () => {
  // The recorded codex status is printed on standard error, the others on standard output. The
  // last three rows cover a broken command, words that contradict exit code 0, and silence, which
  // for gemini means signed out.
  for (const [name, script, loggedIn] of [
    ...STATUSES.map(
      ([tool, printed, exit, is]) =>
        [tool, `echo '${printed}' >&${tool === "codex" ? 2 : 1}; exit ${exit}`, is] as const,
    ),
    ["codex", "echo broken; exit 1", null],
    ["claude", "echo not logged in", null],
    ["gemini", "", false],
  ] as const) {
    // The version call prints two lines, of which only "1.2" may be reported.
    program(name, `[ "$1" = --version ] && printf '1.2\\nmore' && exit\n${script}`)
    const found = await inspectAgentCli(`${name}-cli`)
    // An unknown sign-in (null) still counts as available; only a definite false doesn't.
    assert.deepEqual([found.version, found.loggedIn, found.available], ["1.2", loggedIn, loggedIn !== false], script)
    assert.equal(found.loginEvidence.endsWith("登录状态未知"), loggedIn === null)
  }

  // Neither status tells of a key that is set otherwise.
  const seen = async (name: "codex" | "gemini", file: string, text: string) => {
    // These files stay in the home folder between calls, so each case overwrites the one before
    // it.
    mkdirSync(dirname(join(home, file)), { recursive: true })
    writeFileSync(join(home, file), text)
    program(name, "echo Not logged in; exit 1")
    return (await inspectAgentCli(`${name}-cli`, { withVersion: false })).loggedIn
  }
  assert.equal(await seen("codex", ".codex/config.toml", 'model_provider = "openai"\n'), false)
  // Another model provider or a chosen key type turns a plain "not logged in" into unknown, since
  // the tool may work without its own sign-in.
  assert.equal(await seen("codex", ".codex/config.toml", 'model_provider = "azure"\n'), null)
  assert.equal(await seen("gemini", ".gemini/settings.json", '{"ui":{"theme":"x"}}'), false)
  const chosen = { security: { auth: { selectedType: "gemini-api-key" } } }
  assert.equal(await seen("gemini", ".gemini/settings.json", JSON.stringify(chosen)), null)
  const missing = await inspectAgentCli("codex-cli", { hasCommand: name => name === "node" })
  assert.deepEqual([missing.status, missing.installReady], ["planned", false])
})

test("secrets are masked", () => {
  // The rows show that terminal codes are removed even inside a header, that a parameter keeps its
  // name and its neighbours, and that JSON stays well formed.
  for (const [line, masked] of [
    ["Authorization: \x1b[1mBearer\x1b[0m abc", "Authorization: [redacted] [redacted]"],
    ["https://x/?my_API-key=abc&next=1", "https://x/?my_API-key=[redacted]&next=1"],
    ['\x1b]0;a title\x07{"access_token": "abc"}', '{"access_token": "[redacted]"}'],
  ]) {
    assert.equal(loginOutput(line), masked)
  }
})

test("an installer runs only when confirmed, and its output is passed on masked and bounded", async () => {
  // Prints a secret, then 20000 characters without a line end, then "end" without one: the flood
  // must be replaced by a notice and the unfinished last line still passed on.
  program("npm", `echo "$* api_key=abc"; sleep 0.1; printf '%20000s' x >&2; printf end`)
  // The string "true" is no confirmation; only the boolean is.
  await assert.rejects(install("codex-cli", { confirmed: "true" }), { code: "INSTALL_CONFIRMATION_REQUIRED" })
  // Every plain object inherits a property of this name, so a careless lookup would take it for a
  // known provider.
  await assert.rejects(install("constructor"), { code: "INVALID_REQUEST" })
  await assert.rejects(install("codex-cli", { hasCommand: () => false, platform: "win32" }), { code: "NODE_REQUIRED" })
  assert.equal((await install("codex-cli")).ok, true)
  for (const said of ["install -g @openai/codex api_key=[redacted]\n", "安装输出过长，已省略。\n", "end"]) {
    assert.ok(output.includes(said), said)
  }
})

test("a cancelled installation leaves no process, not even one that ignores the request", async () => {
  // The outer shell exits on SIGTERM, but its child ignores it, and an ignored signal stays
  // ignored across exec. The printed number is therefore the pid of a sleep that only SIGKILL
  // ends.
  program("npm", `trap 'exit 0' TERM; (trap '' TERM; exec sh -c 'echo $$; exec sleep 600') & wait`)
  const cancel = new AbortController()
  const done = install("gemini-cli", { signal: cancel.signal })
  // Number("") is 0, so the wait goes on until the pid has been printed.
  const pid = await until(() => Number(output))
  cancel.abort()
  // The shell's exit code 0 must not turn a cancelled installation into a success.
  assert.deepEqual(await done, { ok: false, message: "安装已取消" })
  await until(() => !isRunning(pid))
})

test("an install script runs only when it has arrived whole, over HTTPS and with the digest that is set", async () => {
  const ran = join(home, "ran")
  const download = (code: number) =>
    program("curl", `echo "$*" > ${home}/asked; echo 'touch ${ran}' > "$7"; exit ${code}`)
  // 18 is curl's code for a partial transfer.
  download(18)
  assert.equal((await install("claude-cli")).ok, false)
  download(0)
  // The loaded addresses are one shared object, so this change reaches the installer.
  toolAddresses.claudeInstallScript.sha256 = "0".repeat(64)
  assert.equal((await install("claude-cli")).ok, false)
  assert.ok(!existsSync(ran))

  toolAddresses.claudeInstallScript.sha256 = null
  assert.equal((await install("claude-cli")).ok, true)
  assert.ok(existsSync(ran) && process.env.PATH?.endsWith(`:${home}/.local/bin`))
  assert.match(readFileSync(join(home, "asked"), "utf8"), /--proto =https --proto-redir =https/)
  // No downloaded script is left behind, neither after the failures nor after the success.
  assert.deepEqual(readdirSync(aiCacheDir()), [])
})

test("of a sign-in's links only the maker's own are announced, once, also without a line end", async () => {
  const link = "https://auth.openai.com/oauth/authorize?state="
  // Each of the first four is refused for one reason: a subdomain of the sign-in host, a path that
  // is no sign-in, a token in the query, a fragment.
  const others = `https://evil.auth.openai.com/login https://auth.openai.com/docs ${link}1&id_token=abc ${link}1#x`
  // The good link comes in brackets with a full stop, again on the other stream, and then a second
  // one without a line end.
  program("codex", `echo '${others} (${link}1).'; echo ${link}1 >&2; printf ${link}2; sleep 600`)
  const links: string[] = []
  const cancel = new AbortController()
  const login = await startCliLogin("codex-cli", {
    signal: cancel.signal,
    onOutput,
    onAuthLink: url => links.push(url),
  })
  await until(() => links.length > 1)
  assert.throws(() => login.input("\r"), /无效的登录交互/)
  cancel.abort()
  assert.deepEqual(await login.done, { ok: false, message: "登录已取消" })
  // The streams may arrive in either order, hence the sort.
  assert.deepEqual([links.sort(), output.includes("abc")], [[`${link}1`, `${link}2`], false])

  // With bin alone in PATH, a claude installed on the machine can't be found.
  process.env.PATH = bin
  assert.deepEqual(await (await startCliLogin("claude-cli")).done, { ok: false, message: "claude 未安装" })
})

test("Gemini's dialogue runs in a terminal, takes Enter, and ends when the user says so", async () => {
  // The script goes on only in a terminal of 40 rows and 120 columns. Because of exec, the printed
  // pid becomes that of the sleep.
  program(
    "gemini",
    `[ -t 0 ] && [ "$(stty size)" = "40 120" ] && printf 'Continue? ' && read answer && echo "pid $$" && exec sleep 600`,
  )
  const login = await startCliLogin("gemini-cli", { onOutput })
  await until(() => output.includes("Continue?"))
  assert.throws(() => login.input("x"), /无效的登录交互/)
  login.input("\r")
  const [, pid] = await until(() => /pid (\d+)/.exec(output))
  login.finish()
  // Finishing ends a process that is still running, yet counts as success, unlike a cancellation.
  assert.equal((await login.done).ok, true)
  await until(() => !isRunning(Number(pid)))
})

test("only an official page is opened, in a browser that is installed", async () => {
  const opened: unknown[] = []
  const mac = {
    platform: "darwin" as const,
    // Only Arc counts as installed, which is why the safari row fails despite its good address.
    isFolder: async (path: string) => path.includes("Arc"),
    runImpl: async (_: string, args?: string[]) => ({ stdout: `${opened.push(args)}`, stderr: "" }),
  }
  // The first three addresses fail as a lookalike ending, a host hidden behind an @ (the real one
  // is evil.example), and plain HTTP.
  for (const [browser, url] of [
    ["arc", "https://notclaude.ai/"],
    ["arc", "https://claude.ai@evil.example/"],
    ["arc", "http://claude.ai/"],
    ["safari", "https://claude.ai/"],
  ]) {
    await assert.rejects(openLoginBrowser({ browser, url }, mac), { code: "INVALID_REQUEST" })
  }
  await openLoginBrowser({ browser: "arc", url: "https://www.Claude.ai" }, mac)
  // The address is opened in its parsed form, with the host in lower case and a slash added.
  assert.deepEqual(opened, [["-a", "/Applications/Arc.app", "https://www.claude.ai/"]])
  const runImpl = async () => assert.fail("open: no such application")
  const broken = openLoginBrowser({ browser: "arc", url: "https://claude.ai" }, { ...mac, runImpl })
  await assert.rejects(broken, { errorKey: "LOGIN_BROWSER_FAILED", status: 500 })
})
