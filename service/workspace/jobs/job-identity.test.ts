/*
 * Checks which paths a work record yields for each purpose, when a canonical path counts as its
 * source, and which record a search through a folder of works returns. The first test uses made-up
 * paths and touches no disk. The other two share the files and the link created once at load, so
 * neither may change them.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { findExistingPreviewWork, jobMatchesSource, jobSourceCandidates } from "./job-identity.ts"

/**
 * Resolved at once, because matching compares the real path of a candidate with the source text as
 * given. If the system's temporary folder were itself a link, no path built from an unresolved
 * root would match.
 */
const root = realpathSync(mkdtempSync(join(tmpdir(), "sorvane-identity-")))
after(() => rmSync(root, { recursive: true }))
const at = (...names: string[]) => join(root, ...names)
mkdirSync(at("page"))
for (const name of ["page/index.html", "film.mp4"]) writeFileSync(at(name), "")
symlinkSync(at("film.mp4"), at("link.mp4"))

test("each purpose names the paths that a work may be known by", () => {
  const html = {
    sourceHtml: { root: "/p", entry: "a.html", path: "/old.html" },
    externalSource: { kind: "html", dir: "/p" },
  }
  // The relative path survives only where nothing filters it: "receipt" keeps absolute paths and
  // so drops rel.html, while "registered" prefers it to the folder.
  const remotion = { externalSource: { kind: "remotion", dir: "/r" }, sourceHtml: { path: "rel.html" } }
  const copied = { ...html, sourceHtml: { ...html.sourceHtml, mode: "copied" } }
  assert.deepEqual(jobSourceCandidates(html), ["/p/a.html"])
  assert.deepEqual(jobSourceCandidates(html, "preview"), ["/old.html"])
  assert.deepEqual(jobSourceCandidates(html, "preview-identity"), ["/p/a.html"])
  // The folder appears twice, first as the page's root and last as the external folder: duplicates
  // are kept.
  assert.deepEqual(jobSourceCandidates(html, "receipt"), ["/old.html", "/p", "/p/a.html", "/p"])
  assert.deepEqual(jobSourceCandidates(remotion), ["rel.html"])
  assert.deepEqual(jobSourceCandidates(remotion, "preview"), ["/r"])
  assert.deepEqual(jobSourceCandidates(remotion, "receipt"), ["/r"])
  assert.deepEqual(jobSourceCandidates({ ...html, sourceVideo: { path: "/v" } }, "preview"), ["/v"])
  // A copied page has no preview identity, yet its registered path below stays the same.
  assert.deepEqual(jobSourceCandidates(copied, "preview-identity"), [])
  assert.deepEqual(jobSourceCandidates(copied), ["/p/a.html"])
})

test("a work is found by the real path of its source, unless it is hidden or follows a copy", async () => {
  const linked = { sourceVideo: { path: at("link.mp4") } }
  assert.ok(await jobMatchesSource(linked, at("film.mp4")))
  assert.ok(!(await jobMatchesSource({ ...linked, hidden: true }, at("film.mp4"))))
  assert.ok(!(await jobMatchesSource({ ...linked, externalSource: { mode: "copied" } }, at("film.mp4"))))
  assert.ok(!(await jobMatchesSource({}, at("film.mp4"))))
  const page = { sourceHtml: { root: at("page"), entry: "index.html" } }
  // The registered path is page/index.html, so the folder alone does not match; a receipt also
  // accepts the root.
  assert.ok(!(await jobMatchesSource(page, at("page"))))
  assert.ok(await jobMatchesSource(page, at("page"), "receipt"))
})

test("the search passes over what is no readable work", async () => {
  const works = at("works")
  const work = (name: string, text: string) => {
    mkdirSync(join(works, name), { recursive: true })
    writeFileSync(join(works, name, "job.json"), text)
  }
  // The works folder does not exist yet, which counts as an empty list and not as a failure.
  assert.equal(await findExistingPreviewWork(at("film.mp4"), works), null)
  const record = (id: string, path: string) => JSON.stringify({ id, sourceVideo: { path } })
  // This record does point to the film, so the null below shows that the folder's name alone rules
  // it out.
  work("a.b", record("a.b", at("film.mp4")))
  work("broken", "{")
  work("empty", "null")
  work("gone", record("gone", at("deleted.mp4")))
  mkdirSync(join(works, "bare"))
  assert.equal(await findExistingPreviewWork(at("film.mp4"), works), null)
  work("right", record("right", at("film.mp4")))
  assert.equal((await findExistingPreviewWork(at("film.mp4"), works))?.id, "right")
})
