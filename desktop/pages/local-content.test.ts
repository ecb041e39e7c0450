/*
 * Checks the three limits of a desktop window: which files an address leads to, how they are cut
 * into byte ranges, and where the window may go or what it may use. The files are real ones in a
 * temporary folder, since links and real paths are part of what is tested. Refusals are tried
 * mainly on files that exist, so that a missing file can't pass for a working rule.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { text } from "node:stream/consumers"
import { after, test } from "node:test"
import {
  allowsDesktopPermission,
  desktopOrigin,
  isAllowedDesktopNavigation,
  localContentPath,
  localFileResponse,
} from "./local-content.ts"

/**
 * The temporary folder may itself lie behind a link. localContentPath answers with real paths, so
 * the root must be a real one for the comparisons to hold.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), "local-content-")))
after(() => rmSync(root, { recursive: true }))
/**
 * No `built` is given, so built files are looked for in `app` too, as in an installation.
 */
const roots = { app: join(root, "app"), workspace: join(root, "work") }

function write(path: string, content = ""): string {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), content)
  return join(root, path)
}

test("each address has one folder, and nothing else is served", async () => {
  // Address on the left, file on the right. The two music entries show the split: the library
  // comes with the application, other music from the workspace, and %E9%9B%A8 is decoded to 雨 on
  // the way.
  const served = {
    "/?view=library": "app/web/index.html",
    "/fonts/noto-sans-latin.woff2": "app/public/fonts/noto-sans-latin.woff2",
    "/locales/pt-BR/first-run.json": "app/web/locales/pt-BR/first-run.json",
    "/samples/covers/T01-zh-Hant.webp": "app/templates/samples/covers/T01-zh-Hant.webp",
    "/music/library/index.json": "app/public/music/library/index.json",
    "/music/%E9%9B%A8.mp3": "work/public/music/雨.mp3",
    "/assets/video/a.mp4": "work/public/assets/video/a.mp4",
    "/jobs/w/frames/scene-01.jpg": "work/jobs/w/frames/scene-01.jpg",
  }
  for (const [path, file] of Object.entries(served)) {
    const expected = write(file)
    assert.equal(await localContentPath(`${desktopOrigin}${path}`, roots), expected)
  }
  // These exist on disk and must still be refused: a scene number needs two digits, and the other
  // two aren't listed as pages.
  for (const file of ["work/jobs/w/frames/scene-1.jpg", "app/web/page.ts", "app/web/first-run.html"]) write(file)
  // The address of the link fits the assets folder, but the file behind it lies among the jobs.
  symlinkSync(write("work/jobs/w/job.json"), join(root, "work/public/assets/link.png"))
  // Among them are an empty last segment, a folder, an escape that decodes to "..", and %zz, which
  // can't be decoded at all.
  const refused = `/index.html/ /page.ts /first-run.html /jobs/w/job.json /jobs/w/frames/scene-1.jpg /assets/link.png
    /assets/video /assets/..%2F..%2Fjobs/w/job.json /assets/%zz /asset-files/a`.split(/\s+/)
  for (const url of [...refused.map(path => `${desktopOrigin}${path}`), "quenlomir://other/", "http://app/"]) {
    await assert.rejects(localContentPath(url, roots), url)
  }
})

test("a file is answered by byte ranges", async () => {
  const file = write("film.mp4", "0123456789")
  // Each row holds the header, the status, Content-Range and, for a successful answer, the bytes.
  // A refused range has no body, so its row ends one field earlier.
  const cases: [range: string, status: number, contentRange: string, body?: string][] = [
    ["bytes=0-", 206, "bytes 0-9/10", "0123456789"],
    ["bytes=-3", 206, "bytes 7-9/10", "789"],
    ["bytes=8-50", 206, "bytes 8-9/10", "89"],
    ...["10-", "-0", "-", "0-1,3-4", "0-9007199254740992"].map((form): any => [`bytes=${form}`, 416, "bytes */10"]),
  ]
  for (const [Range, ...expected] of cases) {
    const { status, headers, body } = await localFileResponse(file, { headers: { Range } })
    assert.deepEqual([status, headers["Content-Range"], ...(body ? [await text(body)] : [])], expected)
  }
  // Without a Range header an empty file is a plain success of length 0, not an unsatisfiable
  // range.
  const empty = await localFileResponse(write("empty.srt"))
  assert.deepEqual([empty.status, empty.headers["Content-Length"], empty.body], [200, "0", null])
  assert.equal((await localFileResponse(file, { method: "HEAD" })).body, null)
  assert.equal((await localFileResponse(file, { method: "POST" })).status, 405)
})

test("the window stays among its own pages, and only the player shares the full screen", () => {
  const [page, live] = [`${desktopOrigin}/?job=w`, "http://127.0.0.1:5000"]
  const goesTo = (to: string) => isAllowedDesktopNavigation(page, to)
  // An image is on the window's own origin and still no page to go to; the live preview may be
  // framed but not navigated to.
  assert.deepEqual([`${desktopOrigin}/privacy.html`, `${desktopOrigin}/assets/a.svg`, live].map(goesTo), [
    true,
    false,
    false,
  ])
  const fills = (url: string) => allowsDesktopPermission("fullscreen", url, live)
  // `${live}1/` is port 50001, which merely begins like the allowed one, so a comparison by prefix
  // would let it in. The address with a user name has the right origin and is refused for the
  // name.
  assert.deepEqual([page, `${live}/a`, "http://u@127.0.0.1:5000/", `${live}1/`, ""].map(fills), [
    true,
    true,
    false,
    false,
    false,
  ])
  // The player shares the full screen and nothing else, and a permission that isn't known is
  // refused even to the window's own page.
  assert.equal(allowsDesktopPermission("clipboard-sanitized-write", live, live), false)
  assert.equal(allowsDesktopPermission("media", page, live), false)
})
