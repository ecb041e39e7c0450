/*
 * Draws films whose scenes try to leave their page and checks two things: that nothing arrived at
 * a local listener, and that the blame fell on the right scenes. One port is listened to over TCP
 * and UDP, and whatever arrives is noted in `heard`, which the tests share, so they rely on
 * running one after the other. The first test takes ways out through windows, links, navigation
 * and peer connections; the second takes audio sources and looks for their sound in the film's WAV
 * file. Scenes are named after their case, so an error's first word tells which case it belongs
 * to.
 */
import assert from "node:assert/strict"
import { createSocket } from "node:dgram"
import { once } from "node:events"
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { type AddressInfo, createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { pathToFileURL } from "node:url"
import { run } from "../../base/common.ts"
import { enterDataFolder } from "../../base/disk/scratch.fixture.ts"
import { createFilm } from "../../scenes/compile/film.fixture.ts"
import { smokeSceneCodeProject } from "../smoke/scene-runtime-smoke.ts"
import { drawSupervised } from "./supervised-film.fixture.ts"

let folder: string
let port: number
let tone: string
const heard: string[] = []
const tcp = createServer(socket => {
  heard.push("tcp")
  socket.destroy()
})
const udp = createSocket("udp4", () => heard.push("udp"))

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "ways-out-"))
  enterDataFolder(join(folder, "data"))
  // Port 0 lets the system choose a free one. UDP is then bound to the same number, so a single
  // port in the scene code serves for web addresses and for STUN.
  await once(tcp.listen(0, "127.0.0.1"), "listening")
  port = (tcp.address() as AddressInfo).port
  await once(udp.bind(port, "127.0.0.1"), "listening")
  tone = join(folder, "tone.mp3")
  await run("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", "sine=d=1", tone])
})
after(async () => {
  tcp.close()
  udp.close()
  await rm(folder, { recursive: true, force: true })
})

/**
 * Turns each case into a scene's source under the same name; these names come back as scene ids in
 * the errors.
 */
const scenesOf = (cases: Record<string, string>, source: (code: string) => string) =>
  Object.fromEntries(Object.entries(cases).map(([name, code]) => [name, source(code)]))

test("no window, link or peer connection of a scene reaches a listener, and each is held against its scene", async () => {
  // Setting the local description starts the gathering of candidates, which is what would send a
  // packet to the STUN address. The data channel gives the connection something to negotiate.
  const call = `const peer = new Peer({ iceServers: [{ urls: ["stun:127.0.0.1:${port}"] }] })
    peer.createDataChannel("x"); peer.setLocalDescription()`
  const frame = `document.body.appendChild(document.createElement("iframe")).hidden = true`
  const link = `const link = Object.assign(document.createElement("a"), { href: out, target: "_blank" })`
  const ways = {
    opening: "open(out)",
    document: `document.open(out, "x", "")`,
    link: `${link}; link.click()`,
    download: `${link}; link.target = ""; link.download = "x"; link.dispatchEvent(new MouseEvent("click"))`,
    inner: `${link}; link.appendChild(document.createElement("b")).click()`,
    peer: `const Peer = RTCPeerConnection; ${call}`,
    framed: `${frame}; const Peer = frames[frames.length - 1].RTCPeerConnection; ${call}`,
    later: "setTimeout(() => open(out))",
    leaving: "location.href = out",
    blank: `location.href = "about:blank"`,
    reloading: "location.reload()",
    back: "history.back()",
    closing: "close()",
    writing: `document.write("<p>gone</p>")`,
  }
  const sources = scenesOf(
    ways,
    code => `const out = "http://127.0.0.1:${port}/secret"
      export default ({ frame }) => { if (frame === 1) { ${code} }\n return null }`,
  )
  const { failure, errors } = await drawSupervised(await createFilm(join(folder, "ways"), sources, 4))
  // `splice(0)` empties the list as it reads it, so the next test starts from nothing.
  assert.deepEqual(heard.splice(0), [])
  assert.ifError(failure)
  // Keeps scene and code and drops the message: "back CODE_X some text" becomes "back CODE_X". A
  // scene with several messages then counts once. The errors arrive sorted, hence the sorting of
  // the expected list.
  const blamed = new Set(errors.map(error => error.split(" ", 2).join(" ")))
  const all = Object.keys(ways).map(name => `${name} CODE_SCENE_PERMISSION_DENIED`)
  assert.deepEqual([...blamed], all.sort())
})

test("the film's sound holds only what the page may load; what cannot be played names its scene", async () => {
  const data = (type: string, content: Buffer | string) =>
    `data:${type};base64,${Buffer.from(content).toString("base64")}`
  // A playlist whose one entry is the tone's path on disk. The list itself is inline data, so what
  // is tested is whether the file it points to gets played.
  const list = `#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXT-X-MEDIA-SEQUENCE:0\n#EXTINF:1,\n${tone}\n#EXT-X-ENDLIST\n`
  const sounds = {
    file: `src="${pathToFileURL(tone)}"`,
    remote: `src="http://127.0.0.1:${port}/tone.mp3"`,
    listed: `src="${data("audio/mpegurl", list)}"`,
    mistyped: `src={staticFile("jobs/film/tnoe.mp3")}`,
    inline: `src="${data("audio/mpeg", await readFile(tone))}"`,
    looped: `loop src="${data("audio/mpeg", await readFile(tone))}"`,
  }
  const sources = scenesOf(
    sounds,
    props => `import { Audio, staticFile } from "remotion"\nexport default () => <Audio ${props} />`,
  )
  const film = await createFilm(join(folder, "sounds"), sources, 6)
  const { failure, errors, wav } = await drawSupervised(film)
  assert.deepEqual(heard.splice(0), [])
  assert.ifError(failure)
  // Skips the 44 bytes of a plain WAV header. The rest is cut into six equal parts, one for each
  // case, so the scenes must be equally long and in the order of `sounds`.
  const samples = (await readFile(wav)).subarray(44)
  const length = samples.length / 6
  // Silence is all zero bytes, so one other byte in a scene's part counts as sound. The third
  // case, index 2, is looked for from 2 to 3 times `length`.
  const isHeard = (_: string, index: number) => samples.subarray(index * length, (index + 1) * length).some(Boolean)
  assert.deepEqual(Object.keys(sounds).filter(isHeard), ["inline", "looped"])
  assert.deepEqual([...new Set(errors.map(error => error.split(" ")[0]))], ["file", "listed", "mistyped", "remote"])
  // The errors are joined by line breaks, and the `m` flag lets `^` match at the start of the
  // scene's own line.
  assert.match(errors.join("\n"), /^mistyped CODE_SCENE_RENDER_ERROR .*jobs\/film\/tnoe\.mp3.*404/m)

  const { checkedScenes } = await smokeSceneCodeProject(film.project, film)
  const failed = checkedScenes.filter(({ ok }) => !ok).map(({ sceneId }) => sceneId)
  // The smoke test has to fail the same four scenes, listed here in the film's order rather than
  // sorted as above.
  assert.deepEqual(failed, ["file", "remote", "listed", "mistyped"])
  assert.deepEqual(heard, [])
})
