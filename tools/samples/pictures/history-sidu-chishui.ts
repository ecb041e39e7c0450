// The pictures and the ground of "The Four Crossings", and which scene carries which.
import type { Carried, Picture } from "../paint/source.ts"
import { type Bbox, geographyOf, MAPS, type Needs } from "./history-sidu-chishui/geography.ts"
import * as plates from "./history-sidu-chishui/plates.ts"
import { map, terrain } from "./history-sidu-chishui/relief.ts"

/** The ground that the flights cross, with the heights that black and white stand for. */
const GROUNDS: Record<string, { bbox: Bbox; elevMin: number; elevMax: number; dusk?: number }> = {
  tucheng: { bbox: [105.85, 28.18, 106.16, 28.36], elevMin: 261.90236706074995, elevMax: 1646.5730102834336 },
  loushan: { bbox: [106.7, 27.94, 107.08, 28.17], elevMin: 585.9057844946748, elevMax: 1837.8871192731444 },
  erlang: { bbox: [105.9, 28.03, 106.31, 28.27], elevMin: 279.2280867094465, elevMax: 1647.5479504959487 },
  jinsha: { bbox: [102.08, 26.12, 102.68, 26.45], elevMin: 739.1975894887812, elevMax: 3288.43368879822, dusk: 0.32 },
}

/**
 * The names are put together here and have to match those that `carrying` builds: `map-` and a
 * map's name, a kind of terrain and a place such as `height-loushan`, a plate's own name, and that
 * name with `-depth`. Each plate gets a depth picture, but a plain run draws only what some module
 * carries.
 */
export const pictures: Record<string, Picture> = {
  ...Object.fromEntries(Object.keys(MAPS).map(name => [`map-${name}`, map(name)])),
  ...Object.fromEntries(
    Object.entries(GROUNDS).flatMap(([place, { bbox, dusk }]) =>
      Object.entries(terrain(bbox, dusk)).map(([kind, picture]) => [`${kind}-${place}`, picture]),
    ),
  ),
  ...Object.fromEntries(
    Object.entries(plates).flatMap(([name, { plate, depth }]) => [
      [name, plate],
      [`${name}-depth`, depth],
    ]),
  ),
}

/**
 * Whatever is not a slot, relief or flight is passed on to `geographyOf`. A key of `reliefs` has
 * to be a slot as well, since the depth picture is named after the picture in that slot.
 */
type Carrying = Needs & {
  /** Pictures by the slots of the scene. */
  slots: Record<string, string>
  /** Which slots are painted plates in relief, with the names of their grids. */
  reliefs?: Record<string, string>
  /** Where the scene flies, and the slot of the ground's colours. */
  flight?: { over: keyof typeof GROUNDS; slot?: string }
}

/**
 * Turns a scene's short description into its list of pictures and its tables. The relief of the
 * slot `plate` goes into the slot `depth`, that of another slot into its name with `-depth`: in
 * `xiangjiang`, `plate` holds `battle`, so `depth` holds `battle-depth`, while `table` leads to
 * `table-depth`.
 */
function carrying({ slots, reliefs = {}, flight, ...needs }: Carrying): Carried {
  const depths = Object.entries(reliefs).map(([slot, key]) => {
    const own = slot === "plate" ? "depth" : `${slot}-depth`
    return { slot: own, key, picture: `${slots[slot]}-depth`, width: 201, height: 113, elevMin: 0, elevMax: 1 }
  })
  // `dusk` only matters for painting the ground, so it is kept out of the grid's description.
  // Without a flight `ground` is empty and adds nothing further down.
  const { dusk: _, ...ground } = GROUNDS[flight?.over ?? ""] ?? {}
  // Later entries win, so a flight replaces a slot of the same name. For `cross1` this gives six:
  // `map`, `camp`, `camp-depth`, `terrain`, `normal` and `height`. For `tucheng` the ground's
  // colours go into `map` instead of `terrain`.
  const all = {
    ...slots,
    ...Object.fromEntries(depths.map(({ slot, picture }) => [slot, picture])),
    ...(flight && {
      [flight.slot ?? "terrain"]: `ground-${flight.over}`,
      normal: `normal-${flight.over}`,
      height: `height-${flight.over}`,
    }),
  }
  // Tells how to read a picture as a grid of heights: its size and the values at its two ends,
  // real elevations for a flight and 0 to 1 for a plate's depth. The picture's name is dropped
  // because `SLOTS` already gives it by slot.
  const grids = [
    ...(flight ? [{ slot: "height", key: "height", width: 769, height: 433, ...ground }] : []),
    ...depths.map(({ picture: _, ...spec }) => spec),
  ]
  // A scene with neither map plates nor a flight, such as `gouba`, still gets a `GEO`, but an
  // empty one.
  const hasGround = needs.plates || flight
  // Each table becomes a constant in the scene module, so the types `GridSpec` and `Geo` have to
  // be known there. `GRID_SPECS` is left out when there are no grids. A flight's own bounds take
  // precedence over `near`; `siege` has no flight and so uses the bounds it gives.
  return {
    pictures: Object.values(all),
    tables: {
      SLOTS: { type: "Record<string, string>", value: all },
      ...(grids.length && { GRID_SPECS: { type: "readonly GridSpec[]", value: grids } }),
      GEO: { type: "Geo", value: hasGround ? geographyOf({ ...needs, near: ground.bbox ?? needs.near }) : {} },
    },
  }
}

/**
 * `hook2` and `jinsha` take all four routes from here, but `cross2`, `cross3` and `cross4` spell
 * out their own, so a changed name has to be changed there too.
 */
const CROSSINGS = ["一渡", "二渡", "三渡", "四渡"]

/**
 * Each key is the name of a file in the film's `scenes` folder, and a key without its file is
 * reported as a fault. Scenes may share a picture: `map-theater` is drawn once and copied into
 * each of the five modules that list it.
 */
export const modules: Record<string, Carried> = {
  hook2: carrying({
    slots: { map: "map-theater", detail: "map-chishui" },
    plates: { theater: "theater", chishui: "chishui" },
    routes: CROSSINGS,
  }),
  xiangjiang: carrying({
    slots: { map: "map-theater", detail: "map-xiangjiang", plate: "battle", table: "table" },
    reliefs: { plate: "plate", table: "table" },
    plates: { theater: "theater", xiangjiang: "xiangjiang" },
  }),
  zunyi: carrying({
    slots: { map: "map-theater", plate: "meeting" },
    reliefs: { plate: "plate" },
    plates: { theater: "theater" },
  }),
  siege: carrying({
    slots: { map: "map-theater", detail: "map-chishui" },
    plates: { theater: "theater", chishui: "chishui" },
    near: [105.75, 28.1, 106.28, 28.43],
  }),
  tucheng: carrying({ slots: {}, flight: { over: "tucheng", slot: "map" } }),
  radio: carrying({
    slots: { map: "map-middle", plate: "wireless" },
    reliefs: { plate: "plate" },
    plates: { theater: "middle" },
  }),
  cross1: carrying({
    slots: { map: "map-chishui", camp: "camp" },
    reliefs: { camp: "camp" },
    flight: { over: "tucheng" },
    plates: { chishui: "chishui" },
  }),
  cross2: carrying({
    slots: { map: "map-chishui", plate: "pass" },
    reliefs: { plate: "plate" },
    flight: { over: "loushan" },
    plates: { chishui: "chishui" },
    routes: ["二渡"],
  }),
  gouba: carrying({ slots: { plate: "lantern", lit: "burning" }, reliefs: { plate: "plate" } }),
  cross3: carrying({
    slots: { map: "map-chishui", plate: "ferry" },
    reliefs: { plate: "plate" },
    plates: { chishui: "chishui" },
    routes: ["三渡"],
  }),
  cross4: carrying({
    slots: { map: "map-chishui", wide: "map-middle" },
    flight: { over: "erlang" },
    plates: { chishui: "chishui", theater: "middle" },
    routes: ["四渡"],
  }),
  guiyang: carrying({
    slots: { map: "map-guiyang", wide: "map-theater", plate: "headquarters" },
    reliefs: { plate: "plate" },
    plates: { guiyang: "guiyang", theater: "theater" },
  }),
  jinsha: carrying({
    slots: { map: "map-yunnan", wide: "map-west" },
    flight: { over: "jinsha" },
    plates: { yunnan: "yunnan", theater: "west" },
    routes: [...CROSSINGS, "南渡乌江与贵阳", "西进云南"],
  }),
  lesson: carrying({ slots: { map: "map-march" }, plates: { theater: "march" } }),
  ending: carrying({ slots: { plate: "dawn" }, reliefs: { plate: "plate" } }),
}
