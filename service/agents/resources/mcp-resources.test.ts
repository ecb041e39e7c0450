import assert from "node:assert/strict"
import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { after, test } from "node:test"
import { workspaceDir } from "../../base/disk/paths.ts"
import { createWork, openTestWorkspace } from "../../production/work.fixture.ts"
import { createBrief } from "../../production/works/briefs.ts"
import { forkSceneTemplate } from "../../samples/forks/scene-templates.ts"
import { catalogDetail, compactSlots } from "./catalogue.ts"
import { listResources, readResource } from "./mcp-resources.ts"
import { sceneRuntime } from "./scene-contract.ts"

// openTestWorkspace runs at once, and what it returns becomes the closing hook. It has to come
// before workspaceDir is used below.
after(openTestWorkspace())
mkdirSync(workspaceDir(), { recursive: true })

const textOf = async (path: string) => (await readResource(`sorvane://${path}`)).contents[0].text
const bodyOf = async (path: string) => JSON.parse(await textOf(path))

test("every listed resource can be read from this installation, and points only at others that are listed", async () => {
  const listed = listResources().map(({ uri }) => uri)
  for (const uri of listed) {
    const answer = await readResource(uri)
    for (const [named] of answer.contents[0].text.matchAll(/sorvane:\/\/(?!open|briefs\/)[\w/-]+/g)) {
      assert.ok(listed.includes(named), `${uri} names ${named}`)
    }
  }
  assert.match(await textOf("manual/index"), /^<!-- Sorvane runtime: \{"version":.*"channel":"direct".*\} -->\n\n# /)
  // The s flag lets the pattern run across lines, so the two declarations may stand apart but must
  // keep this order.
  assert.match((await sceneRuntime()).contract, /export type SceneInput=.*export declare function useScene\(/s)
})

test("addresses are taken exactly", async () => {
  // The answer repeats the address as it was asked for, earlier scheme included.
  assert.equal((await readResource("quenlomir://guide")).contents[0].uri, "quenlomir://guide")
  // "guide?language=en" fails because the guide takes no filter, the doubled language because a
  // key may come once, and "review/a?" because even an empty query is refused there.
  const cases: [path: string, message: RegExp][] = [
    ["manual/../../package.json", /资源不存在/],
    ["guide?language=en", /资源查询只支持/],
    ["catalog?language=en&language=zh", /资源查询只支持/],
    ["samples?language=fr", /language 需要是/],
    ["briefs/a#x", /简报资源不支持/],
    ["briefs/a/b", /无效的简报编号/],
    ["briefs/unknown", /简报不存在/],
    ["review/a?", /批注资源不支持/],
    ["review/unknown", /找不到任务/],
  ]
  for (const [path, message] of cases) await assert.rejects(textOf(path), message, path)
  // An address that was never listed and an id that does not exist have to look the same to a
  // client: same number, with the address in data.
  for (const path of ["nope", "briefs/unknown", "review/unknown"]) {
    await assert.rejects(textOf(path), { code: -32002, data: { uri: `sorvane://${path}` } })
  }
  assert.equal((await bodyOf(`review/${(await createWork()).id}`)).spec, "video-review/0.1")
})

test("the catalogue is filtered by language, and knows the workspace's own templates", async () => {
  const { no, codeDir } = (await forkSceneTemplate({ id: "T02", name: "mine" })) as { no: string; codeDir: string }
  const languages = async (query: string) => [
    ...new Set((await bodyOf(`catalog?${query}`)).codeTemplates.map(({ language }: { language: string }) => language)),
  ]
  // Only the absence of zh is checked, because locale also lets language-neutral templates
  // through. With both given, language decides alone.
  assert.ok(!(await languages("locale=en")).includes("zh"))
  assert.deepEqual(await languages("locale=en&language=zh"), ["zh"])
  // Index 0 relies on this being the first fork in the shared workspace.
  assert.equal((await bodyOf("catalog")).workspaceTemplates[0].no, no)
  assert.ok(((await catalogDetail(no)) as { codeDir: string }).codeDir.endsWith(codeDir))
  assert.equal(compactSlots(["scene", "photo-1", "photo-3", "logo", "photo-2"]), "scene,logo,photo-1..3")
})

test("a brief comes with the beginning of its source, or says that it could not be read", async () => {
  // Writes a real file and makes a brief from it, so the whole way from disk to resource is
  // covered.
  const ofFile = async (name: string, content: string, text?: string) => {
    const path = join(workspaceDir(), name)
    writeFileSync(path, content)
    return bodyOf(`briefs/${(await createBrief({ file: { path, originalName: name }, text })).id}`)
  }
  // 5000 characters are cut to 4000 without a warning, since cutting is not a failed read.
  const long = await bodyOf(`briefs/${(await createBrief({ text: "潮".repeat(5000) })).id}`)
  assert.deepEqual([long.source.text.length, long.warning], [4000, undefined])
  const page = await ofFile("a.html", "<nav>Menu</nav><article><p>One</p>two<br>three</article>", "Keep it short")
  assert.deepEqual([page.source.text, page.sourceNote], ["One\n\ntwo\nthree", "Keep it short"])
  // A .docx is a zip archive and these bytes are not, so reading fails: the text is empty and the
  // warning appears.
  const damaged = await ofFile("b.docx", "no archive")
  assert.deepEqual([damaged.source.text, damaged.sourceNote], ["", undefined])
  assert.match(damaged.warning, /正文预读不可用/)
  // Uses the note saved with a.html above; the list must carry neither notes nor texts.
  assert.doesNotMatch(await textOf("briefs"), /Keep it short|"text":/)
})
