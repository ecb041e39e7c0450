/*
 * Checks that a path from a caller either comes back in one resolved form below the workspace or
 * is refused with a code, a message and the caller's field. The folders, files and links are made
 * once while the file loads, and the tests only read them. The workspace is given as a link, so
 * results are compared with the folder behind it.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join, win32 } from "node:path"
import { after, test } from "node:test"
import { inputError, isPathInside, workspacePath, workspaceTree } from "./mcp-paths.ts"

/**
 * Resolved at once, since the temporary folder may itself lie behind a link and the expected
 * results are resolved paths.
 */
const base = realpathSync(mkdtempSync(join(tmpdir(), "sorvane-confined-")))
const real = join(base, "real")
const root = join(base, "alias")
after(() => rmSync(base, { recursive: true }))

// The workspace is reached through a link, as below the temporary folder of some systems.
mkdirSync(join(real, "docs", "作品"), { recursive: true })
// Its name begins like that of the workspace folder, so a plain comparison of leading characters
// would take it for inside.
mkdirSync(join(base, "real-too"))
writeFileSync(join(real, "docs", "a.pdf"), "")
writeFileSync(join(base, "real-too", "secret"), "")
symlinkSync(real, root)
symlinkSync(join(base, "real-too"), join(real, "out"))
symlinkSync(join(base, "nowhere"), join(real, "dangling"))
// Leads back to its own parent: a walk that followed it without keeping track would never end.
symlinkSync(join(real, "docs"), join(real, "docs", "again"))
process.env.PXN_WORKSPACE = root

test("paths inside the workspace come back in one form", async () => {
  // Where the file need not exist, links in the part that does are still resolved:
  // docs/again/new/film.mp4 becomes docs/new/film.mp4. A name that merely starts with two dots is
  // no step upwards.
  const accepted: [path: string, result: string, mustExist?: boolean][] = [
    ["docs/a.pdf", "docs/a.pdf"],
    [join(root, "docs/a.pdf"), "docs/a.pdf"],
    [join(real, "docs/a.pdf"), "docs/a.pdf"],
    ["docs/again/again/a.pdf", "docs/a.pdf"],
    ["docs/./作品//", "docs/作品"],
    ["docs/again/new/film.mp4", "docs/new/film.mp4", false],
    ["..names/…", "..names/…", false],
    [".", "."],
  ]
  for (const [path, result, mustExist = true] of accepted) {
    assert.equal(await workspacePath(path, { mustExist }), join(real, result), path)
  }
})

test("everything else is refused with the caller's field", async () => {
  const text = "路径不能包含 ..、非本机路径格式或越出工作区"
  const outside = "只允许访问当前工作区内的路径"
  const linked = "路径或符号链接指向工作区之外"
  const dangling = "不能访问无法解析的符号链接"
  const refused: [path: unknown, message: string][] = [
    ...["", "../a.pdf", "docs/../docs/a.pdf", "docs\\a.pdf", "..\\a", "C:\\a", "c:a", "docs/a.pdf\0.txt"].map(
      (path): [string, string] => [path, text],
    ),
    [undefined, text],
    [["docs"], text],
    ["/etc/passwd", outside],
    [join(base, "real-too/secret"), outside],
    ["out/secret", linked],
    ["out/not/there/yet", linked],
    ["dangling", dangling],
    ["dangling/below/it", dangling],
  ]
  for (const [path, message] of refused) {
    // The refusal must not depend on whether the file has to exist: out/not/there/yet is judged by
    // where the link out leads.
    for (const mustExist of [true, false]) {
      const refusal = { code: "PATH_OUTSIDE_WORKSPACE", message, path: "source" }
      await assert.rejects(workspacePath(path as string, { mustExist, field: "source" }), refusal, String(path))
    }
  }
  // No status: each door answers with its own.
  assert.deepEqual({ ...inputError("A_CODE", "…", "field") }, { code: "A_CODE", path: "field" })
  await assert.rejects(workspacePath("docs/b.pdf"), {
    code: "FILE_NOT_FOUND",
    path: "filePath",
    message: "工作区文件不存在",
  })
  // The other Unicode form of a name is another file here.
  await assert.rejects(workspacePath("docs/é"), { code: "FILE_NOT_FOUND" })
  await assert.rejects(workspacePath("x".repeat(300), { mustExist: false }), { code: "ENAMETOOLONG" })
  await assert.rejects(workspacePath("c:file", { platform: "win32" }), { message: text })
})

test("a tree is checked with every link in it", async () => {
  await workspaceTree(join(root, "docs"))
  await workspaceTree("not/there")
  // The workspace as a whole holds links that lead outside or nowhere, while the only link in docs
  // stays inside.
  await assert.rejects(workspaceTree("."), { code: "PATH_OUTSIDE_WORKSPACE" })
  await assert.rejects(workspaceTree("out"), { code: "PATH_OUTSIDE_WORKSPACE" })
})

test("containment by the rules of each platform", () => {
  assert.ok(isPathInside("/work", "/work") && isPathInside("/", "/work") && isPathInside("/work/", "/work/a"))
  assert.ok(!isPathInside("/work", "/work2") && !isPathInside("/work", "/Work/a"))
  assert.ok(isPathInside("C:\\workspace\\A", "c:\\WORKSPACE\\a\\b", win32) && !isPathInside("C:\\w", "D:\\w\\a", win32))
})
