/*
 * Follows pictures and clips from the store into a work's own folder and checks that the work's
 * copies hold when the store changes. Real files are made or imported, then deleted or edited
 * between two calls. The tests share one scratch workspace, and the first must run first, since it
 * expects that no jobs folder exists yet. It also removes the store's assets folder, so each later
 * test brings its own asset.
 */
import assert from "node:assert/strict"
import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { sceneSchema } from "../../contracts/board/storyboard.ts"
import { sceneMediaAssetSchema } from "../../contracts/film/project.ts"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { publicDir } from "../base/disk/paths.ts"
import { importBundledIcon } from "./assets.ts"
import { mediaMaker } from "./media.fixture.ts"
import { listAssets, pinAsset, registerLocalAsset, resolveSceneAssets, resolveVideoClips } from "./scene-assets.ts"

const { make, picture } = mediaMaker(scratchWorkspace())
const inPublic = (path: string) => join(publicDir(), path)

test("a work keeps its picture whatever becomes of the store", async () => {
  // Without a selection no folder is made for the work.
  assert.deepEqual([await resolveSceneAssets({}, "work"), existsSync(inPublic("jobs"))], [{}, false])
  const { asset, scene } = await registerLocalAsset(await picture("a.png"), { name: "shot", kind: "image" })
  sceneSchema.parse(scene)
  // No fit is given, so "contain" below is the default, just as the alt text is the one for a
  // picture without title or description.
  const selection = { tide: { assetId: asset.id } }
  const media = await resolveSceneAssets(selection, "work")
  const { src, fit, alt } = sceneMediaAssetSchema.parse(media.tide)
  assert.deepEqual([src, fit, alt], [`jobs/work/assets/${asset.id}.png`, "contain", "场景图片"])
  assert.deepEqual(readFileSync(inPublic(src)), readFileSync(inPublic(asset.src)))
  // With the store's file and record gone, the second call can only be answered from the work's
  // folder.
  rmSync(inPublic("assets"), { recursive: true })
  assert.deepEqual(await resolveSceneAssets(selection, "work"), media)
})

test("wrong choices and edited files never reach a work", async () => {
  const { id: assetId, src } = await importBundledIcon("star")
  await assert.rejects(resolveSceneAssets({ a: { assetId, src: "b" } }, "other"), /场景 a 的图片选择无效/)
  // A key such as "constructor" names something that every plain object inherits, so it must not
  // serve as a scene id.
  await assert.rejects(resolveSceneAssets({ constructor: { assetId } }, "other"), /图片场景编号无效/)
  await assert.rejects(resolveSceneAssets({}, "other", { "a#logo": { assetId: "../a" } }), /选择无效/)
  // The message needs the key split at "#": scene "a", slot "logo".
  await assert.rejects(resolveSceneAssets({}, "other", { "a#logo": { assetId, kind: "video" } }), {
    message: `素材槽 a 的 logo 声明为 video，但素材 ${assetId} 是 svg`,
  })
  await assert.rejects(resolveVideoClips([{ id: "a", clip: { assetId } }], "other"), /引用的不是视频素材/)
  // Both colours are seven characters long, so the file keeps its size and only its content gives
  // the edit away.
  writeFileSync(inPublic(src), readFileSync(inPublic(src), "utf8").replace("#F5F4EC", "#000000"))
  await assert.rejects(resolveSceneAssets({ a: { assetId } }, "other"), /图片内容与来源记录不一致/)
  // The refused picture must not stay behind in the work's folder.
  assert.equal(existsSync(inPublic(`jobs/other/${src}`)), false)
})

test("a pinned copy stands in for the store's", async () => {
  const { id, src } = await importBundledIcon("bell")
  const pinned = await pinAsset(id)
  assert.deepEqual([pinned.src, pinned.kind, pinned.pinned], [`library/${id}.svg`, "svg", true])
  // Only the file is removed. The record in the assets folder stays, so the list below finds the
  // id in both folders and must prefer the pinned one.
  rmSync(inPublic(src))
  assert.deepEqual(await pinAsset(id), pinned)
  assert.deepEqual((await listAssets())[0], pinned)
  assert.equal((await resolveSceneAssets({ a: { assetId: id } }, "work")).a.assetId, id)
})

test("a clip of a full minute is usable though converting makes it longer", async () => {
  const source = await make("minute.mp4", "color=s=16x16:r=1:d=60[out0];anullsrc=r=8000:cl=mono:d=60[out1]")
  const { asset, scene } = await registerLocalAsset(source, { name: "minute", kind: "video" })
  // The stored clip runs slightly over a minute after converting, yet the scene built from it must
  // offer 60 seconds at most.
  assert.ok(Number(asset.durationSeconds) > 60)
  assert.deepEqual([scene.clip?.endSeconds, scene.clip?.maxSeconds], [60, 60])
  // The clip is the latest import in the shared workspace, so it heads the list, which runs from
  // new to old.
  assert.equal((await listAssets())[0].kind, "video")
  const { minute } = await resolveVideoClips([sceneSchema.parse(scene)], "work")
  assert.deepEqual([minute.src, existsSync(inPublic(minute.src))], [`jobs/work/${asset.src}`, true])
  // Videos and sounds cannot be pinned.
  await assert.rejects(pinAsset(asset.id), { status: 400 })
})
