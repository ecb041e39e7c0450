/*
 * Tests the search for the installed macOS application and the choice of its data folder without
 * touching the host. A fake executor answers for both outside programs and records which bundles
 * were asked for their identity. The folder tests pass their own existence check, so nothing on
 * the disk decides the result.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { APP_BUNDLE_ID } from "../../contracts/app-constants.ts"
import { appUserDataDir, brandDir } from "./disk/app-paths.ts"
import { locateApp } from "./locate-app.ts"

/** A Mac on which the given bundles are installed, each with its identity. */
function mac(installed: Record<string, string>, found: string[] = [], env: NodeJS.ProcessEnv = {}) {
  const asked: string[] = []
  const executeImpl = async (program: string, args: string[]) => {
    if (program === "mdfind") return found.join("\n")
    // The third argument is the path of Info.plist; cutting its tail gives back the bundle that
    // keys the table.
    const bundle = args[2].replace("/Contents/Info.plist", "")
    asked.push(bundle)
    if (!installed[bundle]) throw new Error("killed after its time limit")
    return `${installed[bundle]}\n`
  }
  // The promise is returned unawaited beside the list, which fills while the search runs; read it
  // only after awaiting the result.
  return { asked, result: locateApp({ platform: "darwin", home: "/Users/lin", env, executeImpl }) }
}

test("the application is looked for in its usual places, then by Spotlight", async () => {
  const usual = "/Applications/Sorvane.app"
  const own = "/Users/lin/Applications/Sorvane.app"
  const renamed = "/Users/lin/Applications/Video/Sorvane 2.app"
  const disk = "/Volumes/Tools/Sorvane.app"
  const ours = (...paths: string[]) => Object.fromEntries(paths.map(path => [path, APP_BUNDLE_ID]))

  assert.equal(await mac(ours(usual, own)).result, usual)
  assert.equal(await mac({ ...ours(own), [usual]: "com.example.other" }).result, own)
  assert.equal(await mac(ours(usual, disk), [], { SORVANE_APP_BUNDLE: disk }).result, disk)
  // The blank line and the second disk entry drop out; the bundle below the home Applications
  // folder ranks 1, the disk 2, so the later hit wins.
  assert.equal(await mac(ours(disk, renamed), [disk, "", renamed, disk]).result, renamed)
  assert.equal(await mac({}).result, null)

  // All three carry the right identity, so only their folders can rule them out; the list of asked
  // bundles shows that their identity was not even read.
  const stray = ["/Users/lin/.Trash/Sorvane.app", "/srv/node_modules/x/Sorvane.app", "/Users/lin/.cache/Sorvane.app"]
  const { asked, result } = mac(ours(...stray), stray)
  assert.equal(await result, null)
  assert.deepEqual(asked, [usual, own])
})

test("other systems have no bundle to look for", async () => {
  const executeImpl = () => assert.fail("nothing may run")
  for (const platform of ["linux", "win32"] as const) assert.equal(await locateApp({ platform, executeImpl }), null)
})

test("the data folder is where the desktop shell keeps it", () => {
  const exists = () => false
  const cases: [Parameters<typeof appUserDataDir>[0], string][] = [
    [{ platform: "darwin", home: "/Users/lin", env: {} }, "/Users/lin/Library/Application Support/Sorvane"],
    [{ platform: "linux", home: "/home/lin", env: { XDG_CONFIG_HOME: "" } }, "/home/lin/.config/Sorvane"],
    [{ platform: "linux", home: "/home/lin", env: { XDG_CONFIG_HOME: "/cfg" } }, "/cfg/Sorvane"],
    [{ platform: "win32", home: "C:\\Users\\lin", env: {} }, "C:\\Users\\lin\\AppData\\Roaming\\Sorvane"],
    [{ platform: "win32", env: { APPDATA: "D:\\Data" } }, "D:\\Data\\Sorvane"],
  ]
  for (const [options, folder] of cases) assert.equal(appUserDataDir({ ...options, exists }), folder)
})

test("a folder of an earlier version stays in use while it is the only one", () => {
  const among = (...names: string[]) => brandDir("/data", { exists: path => names.includes(path) })
  assert.equal(among("/data/Quenlomir"), "/data/Quenlomir")
  // With both folders present the current name wins, and with neither it is the one to be created.
  assert.equal(among("/data/Quenlomir", "/data/Sorvane"), "/data/Sorvane")
  assert.equal(among(), "/data/Sorvane")
})
