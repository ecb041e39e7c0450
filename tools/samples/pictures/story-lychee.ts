// The pictures and the brush lettering of the lychee film, and which scene carries which.
import storyboard from "../../../templates/samples/story-lychee/storyboard.json" with { type: "json" }
import { brushTable } from "../paint/outlines.ts"
import type { Carried, Picture } from "../paint/source.ts"
import * as plates from "./story-lychee/plates.ts"

/**
 * The keys are the names that `modules` lists, and several differ from the plate behind them, as
 * `war` does from `frontier`. The plates are stored uncalled.
 */
const PAINT = {
  dust: plates.dust,
  lychee: plates.fruit,
  changan: plates.capital,
  desk: plates.desk,
  map: plates.map,
  orchard: plates.orchard,
  trials: plates.trials,
  road: plates.postRoad,
  station: plates.station,
  gate: plates.gate,
  palace: plates.palace,
  "cost-road": plates.costRoad,
  "cost-orchard": plates.costOrchard,
  war: plates.frontier,
  planting: plates.planting,
}

export const pictures: Record<string, Picture> = Object.fromEntries(
  Object.entries(PAINT).map(([name, paint]) => [name, { paint }]),
)

/** Of an em box whose upper left corner is the origin. */
const BASELINE = 870
/**
 * `text` has to contain the characters the scene writes, since the table is built from it.
 */
const carrying = (names: string[], text: string): Carried => ({ pictures: names, tables: brushTable(text, BASELINE) })

/** The war drum of the verse, which the font lacks: 鼓 above 卑, each pressed to half its height. */
function warDrum(): string {
  const glyphs = brushTable("鼓卑", BASELINE).GLYPHS.value as Record<string, string>
  const pressed = (path: string, top: number) => {
    // It flips before the test, so the first number counts as x and stays. With top 10, "M100 200"
    // becomes "M100 114". This holds only for paths of whole-number x y pairs; a decimal or a lone
    // coordinate would shift the count.
    let isY = true
    return path.replace(/-?\d+/g, number => {
      isY = !isY
      return isY ? String(Math.round(top + 0.52 * Number(number))) : number
    })
  }
  // Glyph heights from 0 to 870 land between 10 and 462 for the upper part and from 470 down for
  // the lower, so the two don't touch.
  return pressed(glyphs.鼓, 10) + pressed(glyphs.卑, 470)
}

function frontier(): Carried {
  const { pictures, tables } = carrying(["war", "changan"], "渔阳鼓动地来盛世的裂缝")
  const { GLYPHS } = tables as ReturnType<typeof brushTable>
  // 鼙 is added to a copy, which leaves the table from `carrying` unchanged.
  return { pictures, tables: { GLYPHS: { ...GLYPHS, value: { ...(GLYPHS.value as object), 鼙: warDrum() } } } }
}

/**
 * Picture names are plain strings here, so the compiler won't notice one that is missing from
 * `pictures`.
 */
export const modules: Record<string, Carried> = {
  "lc-poem": carrying(["dust"], "一骑红尘妃子笑无人知是荔枝来杜牧"),
  "lc-title": carrying(["lychee"], `${storyboard.title}荔枝`),
  "lc-changan": carrying(["changan", "desk"], "天宝十四年长安陆小舟九品老实会算账借钱买房"),
  "lc-edict": carrying(["desk"], "敕牒荔枝使限期岭南长安"),
  "lc-decay": carrying(["lychee"], "一日色变二香三味"),
  "lc-map": carrying(["map"], "岭南长安三天十几死水路陆驿站"),
  "lc-south": carrying(["orchard"], "岭南"),
  "lc-trials": carrying(["trials"], ""),
  "lc-relay": carrying(["road", "station"], "烈日暴雨山雾黑夜风雪黄昏晴换马人"),
  "lc-arrive": carrying(["gate", "palace"], "长安妃子笑"),
  "lc-cost": carrying(["cost-road", "cost-orchard"], "一笑跑死的马累倒人砍掉树误了农时无知是荔枝来"),
  "lc-war": frontier(),
  "lc-truth": carrying(["planting"], "笔笔都要算清实话贬"),
  "lc-credit": carrying(["road"], `${storyboard.title}澄幕`),
}
