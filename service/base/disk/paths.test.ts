/*
 * Checks how the service's folders are resolved and which input paths a job may name. The tests
 * set three environment variables on the real process, call the resolvers and compare plain
 * strings; a hook puts the variables back after each test, so order does not matter. Rules of
 * other platforms are tried by passing environment, root, platform and home as options, so they
 * run on any host.
 */
import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { homedir } from "node:os"
import { join, resolve } from "node:path"
import { afterEach, test } from "node:test"
import * as paths from "./paths.ts"

const kept = { ...process.env }
// A variable that was unset has to be deleted: assigning undefined to process.env would store the
// text "undefined".
afterEach(() => {
  for (const name of ["PXN_WORKSPACE", "PXN_DATA", "PXN_LOCK_DIR"]) {
    if (kept[name] === undefined) delete process.env[name]
    else process.env[name] = kept[name]
  }
})

test("the application folder is found from wherever the code runs", () => {
  assert.ok(existsSync(join(paths.appDir(), "config", "settings.json")))
  assert.equal(paths.prebuiltBundleDir(), join(paths.appDir(), "desktop", "dist", "bundle"))
})

test("folders follow the environment of the moment", () => {
  process.env.PXN_WORKSPACE = "some/works"
  process.env.PXN_DATA = "/tmp/one"
  assert.equal(paths.jobsDir(), resolve("some/works/jobs"))
  assert.equal(paths.lockDir(), "/tmp/one/processing.lock")
  // Changing the variable between two calls shows that no folder is remembered from the first.
  process.env.PXN_DATA = "/tmp/two"
  process.env.PXN_LOCK_DIR = "/tmp/shared.lock"
  assert.equal(paths.lockDir(), "/tmp/shared.lock")
  assert.equal(paths.settingsFile(), "/tmp/two/settings.json")
  process.env.PXN_WORKSPACE = process.env.PXN_DATA = process.env.PXN_LOCK_DIR = ""
  assert.equal(paths.workspaceDir(), join(homedir(), "sorvane-dev", "workspace"))
  assert.equal(paths.lockDir(), join(homedir(), "sorvane-dev", "data", "processing.lock"))
})

test("the rules of other machines", () => {
  // This root has app.pack as a path component, so it counts as installed; /src below does not and
  // leads to the development folders.
  const windows = { env: {}, root: "C:\\Sorvane\\app.pack", platform: "win32", home: "C:\\Users\\Li" } as const
  const mac = { env: {}, root: "/src", platform: "darwin", home: "/Users/li" } as const
  const legacyOnly = (path: string) => path.endsWith("Quenlomir")
  const cases: [string, string][] = [
    [paths.resolveWorkspaceDir(windows), "C:\\Sorvane\\app.pack"],
    [paths.resolveWorkspaceDir({ ...windows, env: { PXN_WORKSPACE: "D:\\Works" } }), "D:\\Works"],
    [paths.resolveDataDir({ ...windows, exists: () => false }), "C:\\Users\\Li\\AppData\\Roaming\\Sorvane"],
    [paths.resolveDataDir({ ...windows, exists: legacyOnly }), "C:\\Users\\Li\\AppData\\Roaming\\Quenlomir"],
    [paths.resolveWorkspaceDir(mac), "/Users/li/AI Work/sorvane-dev/workspace"],
    [paths.unpackedPath("/opt/app.pack/desktop/x.js"), "/opt/app.pack.unpacked/desktop/x.js"],
    [paths.unpackedPath("/opt/my.app.pack/x.js"), "/opt/my.app.pack/x.js"],
  ]
  for (const [actual, expected] of cases) assert.equal(actual, expected)
  // The archive name must fill a whole component, so app.package does not match, nor does
  // my.app.pack above.
  assert.equal(paths.isPackagedApp("/opt/app.package/x"), false)
})

test("a work's input stays inside its folder", () => {
  process.env.PXN_WORKSPACE = "/w"
  const input = (inputFile: unknown, schemaVersion?: unknown, id: unknown = "abc") =>
    paths.resolveJobInput({ id, inputFile, schemaVersion })
  // Split at "/", the path gives abc, sub and file.txt; the first equals the id, so all three are
  // joined below the jobs folder.
  assert.equal(input("abc/sub/file.txt", 2), "/w/jobs/abc/sub/file.txt")
  assert.equal(input("/old/source.pdf"), "/old/source.pdf")
  assert.throws(() => input("", 2), { message: "任务缺少原始文档路径" })
  assert.throws(() => input("source.pdf", 1), { message: "旧版任务需要绝对原始文档路径" })
  assert.throws(() => input("abc/source.pdf", 3), { message: "不支持的任务版本：3" })
  for (const path of [
    "other/x",
    "abc",
    "abc/",
    "abc//x",
    "abc/./x",
    "abc/../x",
    "abc/a\\b",
    "abc/c:x",
    "abc/\0",
    "/abc/x",
  ]) {
    assert.throws(() => input(path, 2), { message: "任务原始文档路径必须位于当前任务目录内" }, path)
  }
  // The first part equals the id here, so that comparison alone would let it pass; the part ".."
  // is refused as a name.
  assert.throws(() => input("../x", 2, ".."), { message: "任务原始文档路径必须位于当前任务目录内" })
})
