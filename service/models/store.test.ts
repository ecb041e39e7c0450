/*
 * Runs the model store against a small archive of random files, packed by the real `tar` and
 * handed out by a local HTTP server. A test decides how the server behaves by assigning `answer`,
 * and the server records the Range header of each request in `asked`. The record is the manifest's
 * own, measured anew for this archive and pointed at the server. Before each test the model is
 * deleted and `asked` is emptied; since server and folder are shared, the tests must not overlap.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { randomBytes } from "node:crypto"
import { once } from "node:events"
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs"
import { createServer, type RequestListener } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, beforeEach, test } from "node:test"
import { measureModel } from "../../tools/generate/model-manifest.ts"
import { sha256 } from "../base/disk/digest.ts"
import { archivePath, deleteModel, downloadModel, getModel, isInstalled, modelPath, modelStatus } from "./store.ts"

const root = mkdtempSync(join(tmpdir(), "sorvane-models-"))
process.env.PXN_DATA = join(root, "data")
const { archiveRoot, requiredFiles } = getModel()
for (const path of Object.values(requiredFiles)) {
  // The `dataDir` role names a folder, so a file is put inside it; for other roles the empty
  // string leaves the path unchanged.
  const file = join(root, archiveRoot, path, path === requiredFiles.dataDir ? "phones" : "")
  mkdirSync(dirname(file), { recursive: true })
  // Random bytes hardly compress, which keeps the archive well above the 500 bytes at which a test
  // breaks it off.
  writeFileSync(file, randomBytes(2000))
}
/**
 * `-P` stops tar from stripping ".." out of names, which the archive with a path outside its root
 * depends on.
 */
const pack = (...more: string[]) => execFileSync("tar", ["-cjP", ...more, archiveRoot], { cwd: root })
const archive = pack()
writeFileSync(join(root, "model.tar.bz2"), archive)

let answer: RequestListener
const asked: (string | undefined)[] = []
const server = createServer((request, response) => {
  asked.push(request.headers.range)
  answer(request, response)
})
// Port 0 lets the system choose a free one, so the address can be read only after "listening".
await once(server.listen(0, "127.0.0.1"), "listening")
const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
const model = { ...(await measureModel(getModel(), join(root, "model.tar.bz2"))), url }
const part = `${archivePath()}.part`
const whole: RequestListener = (_, response) => response.end(archive)
/**
 * Answers from a fixed offset whatever was asked, so a test can offer the wrong range on purpose.
 */
const rest =
  (from: number): RequestListener =>
  (_, response) =>
    response
      .writeHead(206, { "Content-Range": `bytes ${from}-${archive.length - 1}/${archive.length}` })
      .end(archive.subarray(from))

beforeEach(async () => {
  await deleteModel()
  asked.length = 0
})
after(() => {
  // Connections still open would keep the process alive after the tests.
  server.close().closeAllConnections()
  rmSync(root, { recursive: true })
})

test("a download that breaks off goes on where it ended", async () => {
  let breakOff = () => {}
  answer = (_, response) => {
    response.writeHead(200, { "Content-Length": archive.length }).write(archive.subarray(0, 500))
    // Called from the first progress report, which comes after the 500 bytes are written, so the
    // break happens at a known length.
    breakOff = () => response.destroy()
  }
  await assert.rejects(downloadModel("kokoro", { model, onProgress: () => breakOff() }))
  assert.equal((await modelStatus()).downloadedBytes, 500)
  // The client asks from 500 and is offered 400. It must refuse before touching the file, and so
  // the next request asks from 500 again.
  answer = rest(400)
  await assert.rejects(downloadModel("kokoro", { model }), /Invalid Content-Range/)
  answer = rest(500)
  await downloadModel("kokoro", { model })
  assert.deepEqual([await isInstalled(), readdirSync(dirname(part))], [true, []])
  answer = whole
  // Without a file count the wrong unpacked size of 1 must not matter. Passing a record also
  // forces a new download although the model is installed, hence the fourth request.
  const estimated = { ...model, extractedFileCount: undefined, unpackedSizeBytes: 1 }
  assert.equal((await downloadModel("kokoro", { model: estimated })).installed, true)
  assert.deepEqual(asked, [undefined, "bytes=500-", "bytes=500-", undefined])
  writeFileSync(join(modelPath(), requiredFiles.tokens), "")
  assert.equal(await isInstalled(), false)
})

test("a server that will not resume is read from the start", async () => {
  const refuses: RequestListener = (request, response) =>
    request.headers.range ? response.writeHead(416).end() : whole(request, response)
  // The loop assigns straight to `answer`. One server ignores the range and sends 200, the other
  // replies 416; both must lead to a full download over the unrelated partial file.
  for (answer of [whole, refuses]) {
    mkdirSync(dirname(part), { recursive: true })
    writeFileSync(part, "something else")
    assert.equal((await downloadModel("kokoro", { model })).installed, true)
  }
})

test("nothing wrong is installed, and the earlier install stays", async () => {
  answer = whole
  await downloadModel("kokoro", { model })
  // Size and digest are made to fit the altered bytes, so the failure can only come from the
  // listing or the unpacked tree.
  const serving = (bytes: Buffer) => {
    answer = (_, response) => response.end(bytes)
    return { model: { ...model, sizeBytes: bytes.length, sha256: sha256(bytes) } }
  }
  const withLink = () => {
    // The link stays in the source tree for later packs, so this case has to come last.
    symlinkSync("/etc/passwd", join(root, archiveRoot, "link"))
    return pack()
  }
  // Options are functions so that each case is set up in its own turn; built at once, they would
  // overwrite each other's `answer`. In the first, room for the archive alone is too little
  // because the unpacked tree needs space too.
  const cases: [() => object, RegExp][] = [
    [() => ({ model, availableBytes: archive.length }), /Insufficient disk space/],
    [() => ({ model: { ...model, sha256: getModel().sha256 } }), /checksum mismatch/],
    [() => ({ model: { ...model, extractedFileCount: 1 } }), /Extracted model mismatch/],
    [() => serving(pack("--transform", "s,tokens,../../tokens,")), /Unsafe archive entry/],
    [() => serving(withLink()), /Unsupported extracted entry: link/],
  ]
  for (const [options, message] of cases) {
    await assert.rejects(downloadModel("kokoro", options()), message)
    assert.ok(!existsSync(part))
    // Neither a staging folder nor a backup may remain beside the earlier install.
    assert.deepEqual(readdirSync(dirname(modelPath())).sort(), [".downloads", model.installDirectory])
    assert.equal(readFileSync(join(modelPath(), requiredFiles.model)).length, 2000)
  }
})
