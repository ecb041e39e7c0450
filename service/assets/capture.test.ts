// Imports are real. Screens and devices are played by an `execute` that answers as their programs do.
import assert from "node:assert/strict"
import { copyFileSync, mkdtempSync, readdirSync, realpathSync, rmSync, symlinkSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { probe, run } from "../base/common.ts"
import { capture, errorOutput, parseArgs } from "./capture.ts"
import type { Execute } from "./capturing/recorder.ts"
import { mediaMaker } from "./media.fixture.ts"

/**
 * Resolved to its real path because captures refuse a folder reached through a link, and the
 * temporary folder of macOS lies behind one.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), "capture-")))
// Both folders lie below the temporary root, so the captures write nothing into the user's own
// workspace and all of it goes when the tests end.
process.env.PXN_WORKSPACE = join(root, "workspace")
process.env.PXN_DATA = join(root, "data")
after(() => rmSync(root, { recursive: true }))
const { make, picture } = mediaMaker(root)
const still = await picture("still.jpg", "100x80")
/**
 * A video with a single frame, like the one a device delivers while nothing moves on its screen.
 */
const oneFrame = await make("frame.mp4", "color=red:s=64x48", "-frames:v", "1")
const captured = (name: string) => join(root, "data/capture", name)

/**
 * Builds a machine whose programs print the given answers and, where `file` is set, deliver it as
 * their recording. Only ffmpeg really runs, so the conversion is tested for what it does.
 */
function playing(answers: Record<string, string>, file?: string) {
  const calls: string[] = []
  const execute: Execute = async (command, args, options) => {
    if (command === "ffmpeg") return run(command, args, options)
    // The raw folder has a random suffix, so its path is cut out:
    // ".../phone/raw-Ab12Cd/screen.mp4" is noted as "screen.mp4" and can be compared.
    calls.push([command, ...args].join(" ").replace(/\S+raw-\w+\//, ""))
    // The programs that write a file here take its path as their last argument; a path inside the
    // raw folder is the sign that one is expected.
    if (file && args.at(-1)?.includes("/raw-")) copyFileSync(file, args.at(-1)!)
    return { stdout: answers[command] ?? "" }
  }
  return { calls, machine: { platform: "darwin", execute } }
}

// These refusals share one code, so it is the sentence that tells the cases apart.
test("a command line is refused for what is wrong with it", () => {
  const cases: [string, RegExp][] = [
    ["screen --name constructor", /名称/],
    ["screen --name a --name b", /未知、重复/],
    ["screen --name --image", /缺少值/],
    ["screen --name a --seconds 61", /1～60/],
    ["screen --name a --seconds 2 --image", /1～60/],
    ["screen --name a --window-id 7", /不匹配/],
    ["window --name a --window-id 07", /正整数/],
    ["region --name a --rect 0,0,0,5", /--rect/],
    ["import --name a --file x", /--license/],
  ]
  for (const [line, message] of cases)
    assert.throws(() => parseArgs(line.split(" ")), { code: "CAPTURE_INVALID_ARGUMENT", message }, line)
  // Compared whole to pin down the defaults: muted, contained, and a picture because no seconds
  // were given. The value "-5,0,9,9" passes, as only two dashes mark an option.
  const region = { mode: "region", name: "a", rect: "-5,0,9,9", audio: "mute", fit: "contain", image: true }
  assert.deepEqual(parseArgs("region --name a --rect -5,0,9,9".split(" ")), region)
})

test("an imported picture becomes a PNG under a name that is then taken, as is that of a failed capture", async () => {
  const asked = { mode: "import", name: "shot", file: still, license: "mine", image: true }
  const { asset } = await capture(asked)
  assert.deepEqual([asset.width, readdirSync(captured("shot"))], [100, ["shot.json", "shot.png"]])
  await assert.rejects(capture(asked), { code: "CAPTURE_NAME_EXISTS" })
  // A video offered as a picture fails after the name's folder was made. The empty folder below
  // shows that the raw files are cleared away while the name stays taken.
  await assert.rejects(capture({ ...asked, name: "clip", file: oneFrame }), { code: "CAPTURE_INVALID_INPUT" })
  assert.deepEqual(readdirSync(captured("clip")), [])
  // A missing file raises a plain file system error without a capture code, which is reported
  // under the general one.
  const gone = await capture({ ...asked, name: "gone", file: "nowhere.png" }).catch(errorOutput)
  assert.equal("code" in gone && gone.code, "CAPTURE_FAILED")
})

// 1.5 seconds are asked for, the device is told 2, and the finished clip is 1.5 again: its one
// frame is held and then cut. A1 is passed over as unauthorised, and `slice(1)` drops the call
// that lists the devices.
test("a still device screen gives a clip as long as it was recorded", async () => {
  const { calls, machine } = playing({ adb: "List of devices attached\nA1\tunauthorized\nB2\tdevice\n" }, oneFrame)
  await capture({ mode: "android", name: "phone", seconds: 1.5 }, machine)
  assert.deepEqual(calls.slice(1), [
    "adb -s B2 shell screenrecord --time-limit 2 /sdcard/quenlomir-capture.mp4",
    "adb -s B2 pull /sdcard/quenlomir-capture.mp4 screen.mp4",
    "adb -s B2 shell rm /sdcard/quenlomir-capture.mp4",
  ])
  assert.equal(Number((await probe(join(captured("phone"), "phone.mp4"))).format.duration), 1.5)

  // The first call asks for the window's number, 41; the second records it, with `-g` for sound
  // because audio is kept.
  const mac = playing({ osascript: "[41]" }, oneFrame)
  await capture({ mode: "window", name: "window", seconds: 1, audio: "keep" }, mac.machine)
  assert.equal(mac.calls[1], "/usr/sbin/screencapture -x -v -V 1 -g -l 41 -o screen.mov")
})

// Each mode meets its own obstacle: no file was written, no window is listed, two simulators are
// running, the one device is offline.
test("what stands in a capture's way is named", async () => {
  const booted = (udid: string) => ({ name: "Phone", udid, state: "Booted" })
  const xcrun = JSON.stringify({ devices: { old: [booted("1")], new: [booted("2")] } })
  const { machine } = playing({ xcrun, osascript: "[]", adb: "List\nA1\toffline\n" })
  const cases = {
    screen: "PERMISSION_DENIED",
    window: "WINDOW_NOT_FOUND",
    simulator: "SIMULATOR_AMBIGUOUS",
    android: "ANDROID_NOT_FOUND",
  }
  for (const [mode, code] of Object.entries(cases))
    await assert.rejects(capture({ mode, name: `no-${mode}` }, machine), { code: `CAPTURE_${code}` })
  // No `execute` is handed in, since the platform is refused before any program is run.
  await assert.rejects(capture({ mode: "screen", name: "a" }, { platform: "linux" }), { code: /UNSUPPORTED_PLATFORM/ })
  // The link leads to a folder that is itself in order; being reached through a link is enough to
  // be refused.
  symlinkSync(join(root, "data"), join(root, "link"))
  process.env.PXN_DATA = join(root, "link")
  await assert.rejects(capture({ mode: "screen", name: "b" }, machine), { code: "CAPTURE_UNSAFE_DIRECTORY" })
})
