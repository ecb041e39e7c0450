// What stands in an entry of templates/samples/index.json. Imports no catalogue: the catalogue reads through this.
import path from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { RECIPE_SCENARIOS } from "../../../contracts/workbench/samples.ts"
import { appDir } from "../../base/disk/paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"

/**
 * All three are optional, and a field that is absent stays absent instead of becoming undefined.
 */
type RecipeFields = {
  scenario?: (typeof RECIPE_SCENARIOS)[number]
  recipe?: string
  minutesToAdapt?: number
}

type Catalogue = { version?: number; videoRoot?: string; samples: readonly object[] }

/**
 * A function rather than a constant, so the application folder is asked for at each call.
 */
export const catalogueFile = () => path.join(appDir(), "templates", "samples", "index.json")

/** For the makers' tools, which are its only writers. An entry is one line, so that a change to it shows as one. */
export function writeSampleCatalogue({ version = 1, videoRoot = "", samples }: Catalogue, file = catalogueFile()) {
  // The frame is put together by hand because indenting with JSON.stringify would spread each
  // entry over many lines. The values still go through it, so quotes and backslashes in them are
  // escaped.
  const head = `  "version": ${JSON.stringify(version)},\n  "videoRoot": ${JSON.stringify(videoRoot)},`
  // Without an indent JSON.stringify writes no line breaks, and those inside strings become
  // escapes, so an entry cannot spill onto a second line. The comma goes between entries and not
  // after the last, as JSON demands. An empty list leaves a blank line between the brackets, which
  // still parses.
  const entries = samples.map(entry => `    ${JSON.stringify(entry)}`).join(",\n")
  const text = `{\n${head}\n  "samples": [\n${entries}\n  ]\n}\n`
  return replaceFile(file, text)
}

/** A path of the application folder, as the catalogue writes them. */
export function safeRelativePath(value: unknown): value is string {
  // Both notations are checked on every platform, so "/a/b" and "C:/a" are refused wherever the
  // catalogue is read.
  if (typeof value !== "string" || path.posix.isAbsolute(value) || path.win32.isAbsolute(value)) return false
  // Backslashes are refused because they separate folders on Windows, where they could hide a ".."
  // from the split. Empty parts rule out "", "a//b" and "a/"; the dots rule out "a/../b". A path
  // such as "one/two/recipe.md" passes. This judges the text alone: whether the file exists is not
  // asked.
  return !value.includes("\\") && value.split("/").every(part => part !== "" && part !== "." && part !== "..")
}

/** The recipe fields that an entry has, checked. */
export function recipeFields(sample: { no?: unknown; [field: string]: unknown }): RecipeFields {
  const { scenario, minutesToAdapt, recipe } = sample
  // Makes the error without throwing it, so that each check below shows its own throw. The message
  // names the sample by its number, or as "sample" when it has none.
  const refuse = (field: string) =>
    failure("SAMPLE_RECIPE_INVALID", { params: { no: String(sample.no ?? "sample"), field }, path: field })
  // Here and in the checks below, only undefined means that a field is absent. A null counts as a
  // value and is refused.
  if (scenario !== undefined && !(RECIPE_SCENARIOS as readonly unknown[]).includes(scenario)) throw refuse("scenario")
  // Number.isFinite converts nothing, so the string "5" is refused along with NaN, Infinity, 0 and
  // negative numbers. Fractions such as 0.5 are allowed.
  if (minutesToAdapt !== undefined && !(Number.isFinite(minutesToAdapt) && (minutesToAdapt as number) > 0)) {
    throw refuse("minutesToAdapt")
  }
  // The path must stay within the application folder and end in a file called exactly "recipe.md",
  // in lower case. The test of the path comes first because basename throws on anything but a
  // string.
  if (recipe !== undefined && !(safeRelativePath(recipe) && path.posix.basename(recipe) === "recipe.md")) {
    throw refuse("recipe")
  }
  // Undefined values are removed because sampleEntries spreads the result over the entry: a sample
  // without a recipe should not gain an empty key. With only a recipe given, the result has that
  // one key.
  const fields = Object.entries({ scenario, recipe, minutesToAdapt })
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
}

/** What a sample is good for, where its Chinese summary says too little to a reader of English. */
const ENGLISH_USES: Record<string, string> = {
  S095: "Sorvane in five chapters, from a typed line to the exported film; told in Chinese.",
  S096: "Sorvane for teachers: a handout becomes a lesson on a chalkboard; told in Chinese.",
  S097: "Code becomes a picture, a note becomes an edit: Sorvane for developers; told in Chinese.",
  S098: "One line becomes a film, and one character changes it: Sorvane for creators, upright; told in Chinese.",
  S099: "A firefly’s fable told like a picture book shows how a story becomes a film; in Chinese.",
  S105: "One word is changed where it is seen, and the work plays on: Sorvane’s editing in 58 seconds; told in Chinese.",
  S107: "How fresh lychees came to the Tang capital by relay over 2,500 km, told in painted pictures.",
  S108: "Sorvane introduced as an ink painting, where one changed word turns the moon into a sun.",
  S110: "O. Henry’s Christmas tale of two gifts, told in painted pictures.",
  S112: "How a small boy weighed an elephant: an old Chinese tale that lets children think along.",
  S113: "A farmer waits by a tree stump for a second lucky rabbit: a fable in cut paper, for children.",
  S114: "The Chinese myth of the archer and the ten suns, told in painted pictures for young children.",
  S115: "The fable of the crow and the pitcher, ready for your own narration.",
  S116: "A launch film for a fictional AI toy; put your own product in its place.",
  S117: "A launch film for a fictional smart mattress, built around three benefits.",
  S118: "A launch film for a pair of fictional AI glasses, with product close-ups.",
  S119: "An animated explanation of why some things float and others sink.",
  S120: "An animated explanation of how shadows grow and shrink through the day.",
  S121: "A short launch film made from web animation, for an app or a service.",
  S122: "Seven screens of a fictional app in twelve seconds; put your own product in its place.",
  S123: "A flight over the pages of a fictional web app, drawn in paper, ink and one accent colour.",
  S124: "A week of a team's work in half a minute: three items, one demonstration, three numbers.",
  S125: "A release teaser of a few seconds for your next version.",
  S126: "How we became eight billion, and where it ends: a data story drawn from UN figures.",
  S128: "Why the sky is blue and the sunset red: every sky in it is computed from the physics of light.",
  S129: "A city’s year of weather from made-up figures: which two months are the pleasantest? Told in Chinese.",
  S130: "The month of a made-up app: more people pay, fewer stay. Charts and plans drawn from your figures.",
  S131: "A made-up reader’s year in books, on a shelf, by genre and by the clock; put in your own. Told in Chinese.",
  S132: "How thirty thousand slipped through four hundred thousand in 1935: maps, flights and painted scenes; in Chinese.",
  S133: "One riddle, asked first and solved last, on a tour of the lantern festival; in Chinese.",
  S134: "A festival of remembrance and spring, and a Tang poem read along a painted scroll; in Chinese.",
  S135: "A paper-cut New Year’s card for the Year of the Goat, and where three customs come from; in Chinese.",
  S136: "Li Bai’s poem of moonlight and home, written into a copybook as it is read, then explained; in Chinese.",
  S137: "A Tang poem written stroke by stroke into a painted landscape, and why one climbs higher; in Chinese.",
  S138: "Tadpoles look for their mother and turn into frogs on the way: a picture book in Chinese.",
  S139: "The tortoise and the hare as a picture book: every step lands on the beat of the music; in Chinese.",
  S140: "Chickens and rabbits in one cage: an old riddle solved by supposing; school mathematics in Chinese.",
  S141: "Why a circle’s area is pi r squared: cut it into slices and lay them side by side; in Chinese.",
  S142: "Two rectangles side by side make the distributive law plain; school mathematics in Chinese.",
  S143: "Fractions from a shared cake to equal parts of any shape; school mathematics in Chinese.",
  S144: "Trees along a road, and why there is one more than the gaps; school mathematics in Chinese.",
  S145: "How a phone without a network finds its place: signals, spheres and a fourth satellite.",
  S146: "Why the moon changes its shape, what an eclipse is, and why the south sees it mirrored.",
  S147: "What a tree is made of: from a leaf down to a chloroplast, and every atom counted; in Chinese.",
  S148: "Why there are seasons: the orbit to scale, the leaning axis and the noon sun of one city; in Chinese.",
  S149: "The boy who cried wolf, as a picture book: rings of light show how far each cry is still believed.",
  S150: "A poem of nine lines to read along: the moon as a boat that sails to every dream.",
  S151: "A short fable to read along: a paper boat asks a stone why it never moves.",
  S152: "Why syncing is not a backup, and how three copies keep your photos: an explainer built from cards.",
  S153: "A weekly report that tells one thing with made-up figures; put your own in their place.",
  S154: "Blockchain wallets in a minute: what a wallet keeps, and what it never should give away.",
  S155: "A picture story for young children: a pony finds the coat that fits.",
  S156: "Which angle throws a ball farthest: three computed flights and the formula behind them.",
  S157: "A notice for the neighbours, here of a made-up water cut: when, for whom and what to do before.",
  S158: "How to remember what you read: three pages of notes, one question and one thing to try.",
  S159: "A weekly report with one finding: a made-up bakery learns on which days to bake more.",
  S160: "A poem of four lines about how the morning comes, over hills and water in the film’s colours.",
  S161: "Why a request carries a number: a lost receipt, a second tap, and still one order.",
  S162: "What Sorvane does, told with a sentence that falls into water.",
}

/** Of a sample that has none, a reader of English learns nothing but that it is one. */
export function englishLine({ no, summary }: { no?: string; summary?: unknown }): string | undefined {
  // The test is for the absence of Han characters, not for English itself: a summary in another
  // Latin-script language passes as well. One Han character anywhere makes the summary unusable
  // here.
  const isEnglish = typeof summary === "string" && summary !== "" && !/\p{Script=Han}/u.test(summary)
  // The table wins over the entry's own summary, even an English one. A sample without a number
  // looks up the empty key, finds nothing and falls through to its summary.
  return ENGLISH_USES[no ?? ""] ?? (isEnglish ? summary : undefined)
}

/** One line for a library card. */
export function sampleSummary(
  entry: { no?: string; summary?: unknown; description?: unknown; note?: unknown },
  { lang, category }: { lang: "zh" | "en"; category: string },
): string {
  if (lang === "en") {
    // The category is put in lower case to fit mid-sentence: "Explainer" gives "An editable
    // explainer sample for your next video."
    return englishLine(entry) ?? `An editable ${category.toLowerCase()} sample for your next video.`
  }
  // Only null and undefined move on to the next field. An empty summary is taken as it is and
  // leads to the stock sentence below.
  const text = String(entry.summary ?? entry.description ?? entry.note ?? "")
  // Takes everything up to and including the first Chinese full stop, exclamation or question
  // mark. A Latin point does not end the sentence, so "3.5 秒讲完。再看一遍。" gives "3.5 秒讲完。" A text
  // without such a mark is kept whole. The pattern also matches an empty text, so the fallback
  // after it serves the type checker.
  const [sentence] = /^[^。！？]*[。！？]?/.exec(text) ?? [""]
  // Trimming comes before the test, so a text of nothing but spaces also gets the stock sentence.
  return sentence.trim() || `从这支${category}样片开始，换成你的内容。`
}
