/*
 * Checks copying and registering of templates and samples on a built application with real files,
 * by the answers, the error codes and what lies on disk afterwards. One application serves all the
 * tests, while the workspace is emptied before each. The registry lies in that workspace, so
 * numbers start again at U01 in each test and none may lean on another's copies. A refusal is
 * mostly checked twice: for its code, and for the folder it must not leave behind.
 */
import assert from "node:assert/strict"
import { cp, mkdir, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { after, before, beforeEach, test } from "node:test"
import { openSampleApp, type SampleApp } from "../sample-app.fixture.ts"

/**
 * Set in `before`; the helpers below read it when called, so they can't be used while the file
 * loads.
 */
let opened: SampleApp
/**
 * Tests write paths with "/"; the split lets `join` put in the system's own separator.
 */
const inWorkspace = (path: string) => join(opened.workspace, ...path.split("/"))
const json = async (path: string) => JSON.parse(await readFile(inWorkspace(path), "utf8"))
/**
 * Null for a folder that can't be read, so that a test can assert its absence.
 */
const list = (path: string) => readdir(inWorkspace(path)).catch(() => null)
/**
 * Little code, but enough to pass both the scan and the compiler.
 */
const scene = "export default function Scene() { return <p>好</p> }\n"

async function write(files: Record<string, string>) {
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(inWorkspace(path)), { recursive: true })
    await writeFile(inWorkspace(path), text)
  }
}

before(async () => {
  opened = await openSampleApp()
})
after(() => opened.close())
// This takes templates/index.json along, and with it the numbers given so far.
beforeEach(async () => {
  await rm(opened.workspace, { recursive: true })
  await mkdir(opened.workspace)
})

test("a built-in template is copied with an example, whole or not at all", async () => {
  const { forkSceneTemplate } = opened.modules
  // The number may come in lower case. Without a name the folder is called after the module.
  const fork: any = await forkSceneTemplate({ id: "t1" })
  assert.deepEqual([fork.no, fork.from, fork.module], ["U01", "T01", "title-statement"])
  assert.deepEqual(await list("templates/title-statement"), [
    "LICENSE",
    "storyboard.json",
    "template.json",
    "title-statement.tsx",
  ])
  const { templateId, source } = await json("templates/title-statement/template.json")
  assert.deepEqual([templateId, source.kind, source.no], ["title-statement", "bundled", "T01"])
  assert.equal((await json("templates/title-statement/storyboard.json")).scenes.length, 2)

  // The user's edit must outlive a second copy to the same name. The refusal comes from making the
  // folder, before the clean-up in `inFreshFolder` applies, so the older folder is not removed.
  await write({ "templates/title-statement/title-statement.tsx": "mine" })
  await assert.rejects(forkSceneTemplate({ id: "T01" }), { code: "TEMPLATE_FORK_EXISTS", path: "name" })
  assert.equal(await readFile(fork.source, "utf8"), "mine")

  // A name has 1 to 64 characters: a first, up to 62 between and a last. So 65 are refused here
  // and 64 pass below; a hyphen may stand neither first nor last.
  for (const name of ["My-Title", "a_b", "-a", "a-", "", "a".repeat(65), "../a"]) {
    await assert.rejects(forkSceneTemplate({ id: "T01", name }), { code: "TEMPLATE_FORK_NAME" }, name)
  }
  await forkSceneTemplate({ id: "T01", name: "a".repeat(64) })
  // With a registry that can't be parsed the copy can't be entered, so its folder must not stay
  // either.
  await write({ "templates/index.json": "{" })
  await assert.rejects(forkSceneTemplate({ id: "T01", name: "broken" }), { code: "TEMPLATE_REGISTRY_INVALID" })
  assert.equal(await list("templates/broken"), null)
})

test("the number of a removed folder never comes to mean another module", async () => {
  const { forkSceneTemplate, resolveCatalogRef } = opened.modules
  await forkSceneTemplate({ id: "T01", name: "mine" })
  await rm(inWorkspace("templates/mine"), { recursive: true })
  // The folder is gone but its entry is not, so this refusal comes from the registry. Storyboards
  // may still name U01; giving the id to T11 would change what they show.
  await assert.rejects(forkSceneTemplate({ id: "T11", name: "mine" }), { code: "TEMPLATE_FORK_EXISTS" })
  assert.equal(await list("templates/mine"), null)
  // The same template may return to its old place and gets its old number back.
  assert.equal(((await forkSceneTemplate({ id: "T01", name: "mine" })) as any).no, "U01")
  assert.equal(((await resolveCatalogRef("U01")).entry as any).module, "title-statement")
})

test("a workspace template is copied with what its links point to, but without packages and without end", async () => {
  const { forkSceneTemplate, registerSceneTemplate } = opened.modules
  await write({
    "templates/wave/wave.tsx": scene,
    "templates/wave/template.json": '{"title":"海浪","mood":"calm"}',
    "templates/wave/package.json": "{}",
    "templates/wave/node_modules/x/index.js": "",
    "templates/wave/art/node_modules/y/index.js": "",
    "templates/wave/art/a.svg": "<svg/>",
    "shared/b.svg": "<svg/>",
  })
  // Three links: the first leads to a folder beside the templates and is copied as its contents.
  // The other two lead back to a folder that holds the template or to the template itself;
  // following them would never end, so neither appears in the copy.
  await symlink(inWorkspace("shared"), inWorkspace("templates/wave/shared"))
  await symlink(inWorkspace("templates"), inWorkspace("templates/wave/all"))
  await symlink(inWorkspace("templates/wave"), inWorkspace("templates/wave/art/again"))
  assert.equal((await registerSceneTemplate("templates/wave")).title, "海浪")

  const fork: any = await forkSceneTemplate({ id: "u1" })
  // `relativeDirectory` uses the system's separator, hence `join`. A workspace template's copy is
  // named with "-copy" if no name is given.
  assert.deepEqual([fork.no, fork.from, fork.relativeDirectory], ["U02", "U01", join("templates", "wave-copy")])
  assert.ok(fork.note && !("storyboard" in fork))
  assert.deepEqual(await list("templates/wave-copy"), ["art", "package.json", "shared", "template.json", "wave.tsx"])
  assert.deepEqual(await list("templates/wave-copy/art"), ["a.svg"])
  // Unknown fields such as `mood` are kept, `module` is filled in, and `source` now names the
  // template that was copied.
  assert.deepEqual(await json("templates/wave-copy/template.json"), {
    title: "海浪",
    mood: "calm",
    module: "wave",
    source: { kind: "workspace", no: "U01", path: "templates/wave" },
  })

  // A link out of the workspace stops the whole copy; it is not merely left out.
  await symlink("/etc", inWorkspace("templates/wave/etc"))
  await assert.rejects(forkSceneTemplate({ id: "wave", name: "b" }), { code: "PATH_OUTSIDE_WORKSPACE" })
  // The entry still resolves "wave", so the error can name the number and the lost folder.
  await rm(inWorkspace("templates/wave"), { recursive: true })
  await assert.rejects(forkSceneTemplate({ id: "wave" }), {
    code: "TEMPLATE_MISSING",
    message: "U01 登记的目录已不存在：templates/wave",
  })
  assert.equal(await list("templates/b"), null)
})

test("a sample becomes the start of a work, in the language that was asked for", async () => {
  const { forkSceneTemplate } = opened.modules
  const fork: any = await forkSceneTemplate({ id: "S005", language: "en" })
  assert.deepEqual([fork.kind, fork.language, fork.modules], ["sample", "en", ["title-statement", "tea-leaf"]])
  assert.deepEqual(await list("works/s005"), [
    "LICENSE",
    "package.json",
    "sample.json",
    "settings.json",
    "source.md",
    "storyboard.json",
    "tea-leaf.tsx",
    "title-statement.tsx",
  ])
  const board = await json("works/s005/storyboard.json")
  // The label of the second scene shows that the texts inside `props` are translated too, not just
  // titles and narration.
  assert.deepEqual([board.title, board.scenes[1].component.params.props], ["A cup of tea", { label: "Down they go" }])
  const { title, language, languages } = await json("works/s005/sample.json")
  assert.deepEqual([title, language, languages], ["A cup of tea", "en", ["zh", "en"]])
  assert.equal((await json("works/s005/settings.json")).narration, false)
  assert.ok(fork.next.includes(`codeDir: "${join("works", "s005")}"`))
  // A sample goes to works/ and enters no template.
  assert.equal(await list("templates"), null)

  await assert.rejects(forkSceneTemplate({ id: "S005" }), { code: "TEMPLATE_FORK_EXISTS" })
  // A language must be one of those listed: "en-US" is not taken for "en".
  await assert.rejects(forkSceneTemplate({ id: "S005", name: "b", language: "en-US" }), {
    code: "SAMPLE_LANGUAGE",
    message: "S005 提供的语言是 zh、en",
  })
  assert.ok(
    !("language" in (await forkSceneTemplate({ id: "S001", name: "c" }).then(() => json("works/c/sample.json")))),
  )

  // The samples belong to the application that all tests share, so they are set aside before files
  // are removed, and put back even if an assertion fails.
  const samples = join(opened.app, "templates", "samples")
  await cp(join(samples, "tea"), join(samples, "kept"), { recursive: true })
  try {
    // The removals add up: in the second round tea-leaf.tsx is still gone, yet source.md is
    // reported. The missing sample file therefore takes precedence over missing scene code.
    for (const [file, message] of [
      ["scenes/tea-leaf.tsx", "S001 缺少幕代码 tea-leaf.tsx"],
      [
        "source.md",
        "S001 的样片文件不在本机：templates/samples/tea/source.md；源码仓库带有样片目录，安装包需等样片发布后下载",
      ],
    ]) {
      await rm(join(samples, "tea", file))
      await assert.rejects(forkSceneTemplate({ id: "S001", name: "d" }), { code: "SAMPLE_FILES_MISSING", message })
    }
    assert.equal(await list("works/d"), null)
  } finally {
    await cp(join(samples, "kept"), join(samples, "tea"), { recursive: true })
  }
})

test("a folder becomes a template once its code compiles", async () => {
  const { registerSceneTemplate } = opened.modules
  // Both folders hold a.tsx and b.tsx. Only in "mine/a" does one of them bear the folder's name,
  // which settles the module.
  await write({ "mine/a/a.tsx": scene, "mine/a/b.tsx": "", "mine/c/a.tsx": scene, "mine/c/b.tsx": scene })
  const previews: unknown[] = []
  const preview = async (seen: unknown) => {
    previews.push(seen)
    return "mine/a/preview.png"
  }
  const first = await registerSceneTemplate("mine/a", { preview })
  assert.deepEqual(
    [first.no, first.module, first.from, first.preview],
    ["U01", "a", { kind: "authored" }, "mine/a/preview.png"],
  )
  assert.deepEqual(previews, [{ module: "a", codeDir: "mine/a" }])
  assert.deepEqual([first.createdTemplateJson, first.directory], [true, inWorkspace("mine/a")])
  // The same folder by its full path is the same template: it keeps U01, and the template.json
  // from the first call is found.
  const again = await registerSceneTemplate(inWorkspace("mine/a"))
  assert.deepEqual([again.no, again.alreadyRegistered, again.createdTemplateJson], ["U01", true, false])

  // One folder for each kind of refusal. "mine/lost" names a module without a file, and "other/a"
  // has sound code but an id that "mine/a" holds.
  await write({
    "other/a/a.tsx": scene,
    "mine/bad/bad.tsx": `${scene}fetch("/")\n`,
    "mine/syntax/syntax.tsx": "export default (",
    "mine/none/readme.md": "",
    "mine/No/a.tsx": scene,
    "mine/lost/template.json": '{"module":"gone"}',
  })
  for (const [dir, code, message] of [
    ["mine/c", "TEMPLATE_REGISTER_MODULE", "目录里有多个 TSX（a.tsx、b.tsx），请在 template.json 写 module"],
    ["mine/none", "TEMPLATE_REGISTER_MODULE", "目录里没有 <module>.tsx 幕代码"],
    ["mine/lost", "TEMPLATE_REGISTER_MODULE", "目录里没有 gone.tsx"],
    ["mine/No", "TEMPLATE_FORK_NAME", "目录名 No 只能由小写字母、数字和短横线组成"],
    ["mine/a/a.tsx", "TEMPLATE_REGISTER_DIR", "mine/a/a.tsx 不是目录"],
    ["other/a", "TEMPLATE_REGISTER_EXISTS", "已有同名本机模板 U01（mine/a）；请换目录名"],
    ["mine/bad", "SCENE_CODE_INVALID", "bad.tsx 未通过扫描或编译，未登记"],
    ["mine/syntax", "SCENE_CODE_INVALID", "syntax.tsx 未通过扫描或编译，未登记"],
    ["mine/nowhere", "FILE_NOT_FOUND", "工作区文件不存在"],
  ]) {
    await assert.rejects(registerSceneTemplate(dir), { code, message, path: "dir" }, dir)
  }
  const refused: any = await registerSceneTemplate("mine/bad").catch(error => error)
  // The scan is given "scenes/bad.tsx" as the file name; the error must name the file where the
  // user finds it.
  assert.deepEqual([refused.errors[0].path, refused.errors[0].code], ["mine/bad/bad.tsx", "CODE_FORBIDDEN_API"])
  // No template.json: a refused folder stays as it was.
  assert.deepEqual(await list("mine/bad"), ["bad.tsx"])
})
