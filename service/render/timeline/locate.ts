// Turns a second of a film into its place in the work. The rules are those of the renderer: whoever is sent to a scene
// finds there what the film shows.
import { readFile } from "node:fs/promises"
import { join, resolve } from "node:path"
import type { VideoProject } from "../../../contracts/film/project.ts"
import type {
  ExternalSource,
  LocatedMoment,
  SceneReference,
  TimelineIndex,
  TimelineScene,
  TimelineSentence,
} from "../../../contracts/film/timeline-index.ts"
import { frameAt } from "../../../contracts/notes/note-time.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { hyperframesClipsAt, hyperframesHintsAt } from "./hyperframes-clips.ts"
import { loadTimelineIndex } from "./timeline-index.ts"

export { findText, type TextCandidate } from "./find-text.ts"

/**
 * Frame ranges are half-open: startFrame belongs to the range, endFrame already to what follows. A
 * scene of 0 to 90 ends with frame 89, so scenes that merely touch never both claim a frame.
 */
type Frames = { startFrame: number; endFrame: number }
type Seconds = { start: number; end: number }
/**
 * Parts of the answer that are spread into the result of locateAt. A key is left out when there is
 * nothing to say, rather than set to undefined.
 */
type Editing = Partial<LocatedMoment>
/** The scenes at a frame: the one that counts, and during a transition the other one. */
type OnScreen = {
  /**
   * Undefined in a gap between scenes and wherever the outro counts, which locateAt reports as a
   * null scene.
   */
  located?: TimelineScene
  other?: TimelineScene
  left?: TimelineScene
  inTransition?: LocatedMoment["inTransition"]
}

/**
 * Kinds not listed here are shown under their raw name. The lookup goes through Object.hasOwn, so
 * a kind such as "toString" cannot pick up an inherited member.
 */
const TRANSITION_NAMES: Record<string, string> = { crossfade: "淡入淡出", wipe: "擦除", handoff: "交接", cut: "硬切" }
const RECOMPILE = "改完 make_video({jobId, compileOnly:true}) 免费重编译，再定位同一秒"

const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high))
const holdsFrame = (frame: number) => (range: Frames) => range.startFrame <= frame && frame < range.endFrame
const holdsTime = (time: number) => (range: Seconds) => range.start <= time && time < range.end
/**
 * The number that people read counts from 1, while index counts from 0 and is the one used for
 * lookups.
 */
const referenceTo = ({ index, id, title }: TimelineScene): SceneReference => ({ index, number: index + 1, id, title })

/**
 * Takes whatever Number can convert. The range test is negated so that NaN, which fails every
 * comparison, also ends in outOfRange instead of passing on to the frame arithmetic.
 */
export function locateAt(index: TimelineIndex, second: unknown): LocatedMoment {
  const { fps, totalFrames, totalSeconds, outro } = index
  const seconds = Number(second)
  if (!(seconds >= 0 && seconds <= totalSeconds)) {
    return { seconds, frame: null, outOfRange: { min: 0, max: totalSeconds } }
  }
  // The end of the film is an allowed second, but frames run from 0 to totalFrames - 1. With 303
  // frames, second 10.1 must give frame 302, or no scene or outro would hold it.
  const frame = Math.min(frameAt(seconds, fps), totalFrames - 1)
  // Speech is looked up at the start of the frame, not at the asked second, so all seconds that
  // fall on one frame get the same sentence and word.
  const time = frame / fps
  // During an overlap two scenes hold the frame; the later one comes first. The filter makes a new
  // array, so the sort leaves the order of index.scenes alone, which lookups by index depend on.
  const covering = index.scenes
    .filter(holdsFrame(frame))
    .sort((a, b) => b.startFrame - a.startFrame || b.index - a.index)
  const { located, other, left, inTransition } = onScreen(index, frame, covering)
  // The outro counts only when no scene does. In the first half of a transition into it, the left
  // scene is still the located one and inOutro stays unset.
  const inOutro = !located && outro && holdsFrame(frame)(outro) && outro
  const since = (startFrame: number) => thousandths((frame - startFrame) / fps)
  // Captions are taken from all covering scenes, not just the located one, so in a transition the
  // caption may belong to the other scene.
  const caption = captionAt(covering, frame)
  return {
    seconds,
    frame,
    time: thousandths(time),
    ...(inTransition && { inTransition }),
    ...(inOutro && {
      inOutro: {
        start: inOutro.start,
        end: inOutro.end,
        localSeconds: since(inOutro.startFrame),
        variant: inOutro.variant,
      },
    }),
    scene: located
      ? { ...referenceTo(located), localFrame: frame - located.startFrame, localSeconds: since(located.startFrame) }
      : null,
    ...(caption && { caption: caption.text }),
    ...spokenAt(time, located, other),
    ...editingOf(index, seconds, located, left, Boolean(inOutro)),
  }
}

/**
 * Decides which side of a transition counts. For a window of 78 to 90 whose entered scene starts
 * at 78, progress is (frame - 78) / 11: frame 83 gives 0.455 and stays with the left scene, frame
 * 84 gives 0.545 and goes to the entered one. Outside a window the first covering scene counts.
 */
function onScreen(index: TimelineIndex, frame: number, covering: TimelineScene[]): OnScreen {
  const left = index.scenes.find(({ transitionOut }) => transitionOut && holdsFrame(frame)(transitionOut))
  const window = left?.transitionOut
  if (!left || !window) return { located: covering[0] }

  // A null toIndex means that the film goes over into the outro. There is then no entered scene,
  // and past the middle located becomes undefined, which lets locateAt report the outro.
  const entered = window.toIndex === null ? undefined : index.scenes[window.toIndex]
  const length = window.endFrame - window.startFrame
  // Dividing by length - 1 makes the first frame 0 and the last exactly 1. A window of one frame
  // would divide by zero and counts as finished.
  const progress = length <= 1 ? 1 : clamp((frame - window.startFrame) / (length - 1), 0, 1)
  // Where transitions do not overlap, the entered scene only begins after the window.
  const begins = (entered ?? index.outro)?.startFrame ?? Number.POSITIVE_INFINITY
  const isEntered = progress >= 0.5 && frame >= begins
  const { kind, start, end } = window
  return {
    ...(isEntered ? { located: entered, other: left } : { located: left, other: entered }),
    left,
    inTransition: {
      kind,
      name: Object.hasOwn(TRANSITION_NAMES, kind) ? TRANSITION_NAMES[kind] : kind,
      progress: thousandths(progress),
      start,
      end,
      from: referenceTo(left),
      to: entered ? referenceTo(entered) : "outro",
    },
  }
}

/** The film's caption band shows one caption: the one that began last, of the later scene among equals. */
function captionAt(covering: TimelineScene[], frame: number) {
  // Caption frames in the index already count from the start of the film, so they compare directly
  // with the frame. The scene index is added only to settle ties in the sort.
  return covering
    .flatMap(({ index, captions }) => captions.filter(holdsFrame(frame)).map(caption => ({ ...caption, index })))
    .sort((a, b) => b.startFrame - a.startFrame || b.index - a.index)[0]
}

/**
 * Looks in the located scene first and then in the other one, since a voice may run on through a
 * transition. Between two words the sentence is given without a word; between sentences, the last
 * one finished in the located scene is given as lastSentence.
 */
function spokenAt(time: number, located?: TimelineScene, other?: TimelineScene): Editing {
  const sentence = located?.sentences.find(holdsTime(time)) ?? other?.sentences.find(holdsTime(time))
  const place = ({ id, text, start, end }: TimelineSentence) => ({ id, text, start, end })
  if (sentence) {
    const word = sentence.words?.find(holdsTime(time))
    return { sentence: place(sentence), ...(word && { word: { text: word.text, start: word.start, end: word.end } }) }
  }
  const last = located?.sentences.findLast(({ end }) => end <= time)
  return last ? { lastSentence: place(last) } : {}
}

/**
 * Chooses the advice by where the picture comes from. A scene's own external source goes before
 * that of the whole film, so one imported scene can stand in a film that is otherwise native.
 */
function editingOf(
  index: TimelineIndex,
  seconds: number,
  located: TimelineScene | undefined,
  left: TimelineScene | undefined,
  inOutro: boolean,
): Editing {
  const external = located?.external ?? index.external
  if (external?.kind === "html") return htmlEditing(index, seconds, external)
  if (external?.kind === "remotion") return remotionEditing(external, located?.sourceFile)
  return ownEditing(index, located, left, inOutro)
}

/**
 * Clips are matched against the asked second, not the start of the frame. An index without clips
 * yields neither activeClips nor hints.
 */
function htmlEditing({ clips }: TimelineIndex, seconds: number, external: ExternalSource): Editing {
  const { sourceDir, entry = "" } = external
  const code = resolve(sourceDir, entry)
  return {
    editable: { sourceDir, code },
    sourceFile: code,
    external,
    ...(clips && {
      clips,
      activeClips: hyperframesClipsAt(clips, seconds),
      hints: hyperframesHintsAt(clips, seconds),
    }),
    hint: `请修改原 HTML 工程 ${sourceDir}；保存后预览会自动刷新，源码定位线索仅供参考，由 Agent 确定位置。`,
  }
}

/**
 * In the outro or a gap there is no located scene and thus no code; the answer then names only the
 * source folder and the composition.
 */
function remotionEditing({ sourceDir, composition }: ExternalSource, code?: string): Editing {
  return {
    editable: { sourceDir, composition, ...(code && { code }) },
    ...(code && { sourceFile: code }),
    external: { kind: "remotion", sourceDir, composition },
    hint: `请改原工程源码 ${sourceDir}（Composition ${composition}），不要改成澄幕格式；${RECOMPILE}。`,
  }
}

/**
 * Works without a located scene too: its fields are then undefined, the spreads add nothing, and
 * the hint keeps the parts on transition, outro and recompiling.
 */
function ownEditing(
  { scenes }: TimelineIndex,
  located: TimelineScene | undefined,
  left: TimelineScene | undefined,
  inOutro: boolean,
): Editing {
  const { component, module, sourceFile, template, props } = located ?? {}
  const file = sourceFile ?? template
  // Scenes drawn by the same file change together. The check for a file comes first, because two
  // scenes without one would otherwise match as undefined === undefined.
  const sharing = file ? scenes.filter(scene => scene !== located && (scene.sourceFile ?? scene.template) === file) : []
  const numbers = sharing.map(scene => scene.index + 1).join("、")
  // Parts that do not apply are undefined, false or 0, and filter(Boolean) drops them before
  // joining.
  const hints = [
    located && sceneHint(located),
    sharing.length && `这个文件还被第 ${numbers} 幕使用；只改这一幕先复制成新模块名，再改该幕 component.params.module`,
    left && `转场写在 storyboard.json 第 ${left.index + 1} 幕 transition`,
    inOutro && '片尾：风格 settings.outroStyle；我的片尾 settings.brandOutroCustom；不加 settings.brandOutro:"off"',
    `直接改这两个文件即可，不必再调 import_storyboard；${RECOMPILE}`,
  ]
  return {
    editable: { storyboard: "storyboard.json", ...(sourceFile && { code: sourceFile }) },
    ...(component && { component }),
    ...(module && { module }),
    ...(sourceFile && { sourceFile }),
    ...(template && { template }),
    ...(props && { props }),
    ...(sharing.length > 0 && { sharedWith: sharing.map(({ index, id, start, end }) => ({ index, id, start, end })) }),
    hint: `${hints.filter(Boolean).join("；")}。`,
  }
}

/**
 * A scene with its own file is edited there, a bundled template has to be forked first, and a
 * scene with neither is changed only through the storyboard.
 */
function sceneHint({ index, sourceFile, template }: TimelineScene): string {
  const number = index + 1
  if (sourceFile) return `改画面看 ${sourceFile}，改文字、旁白或 props 看 storyboard.json 第 ${number} 幕`
  if (!template) return `改 storyboard.json 第 ${number} 幕`
  return `第 ${number} 幕用随包模板：改 storyboard.json 该幕字段；要改代码先 fork_template 再换成 scene.code`
}

/**
 * changedSinceRender is set only when a difference was found; its absence also covers files that
 * could not be compared.
 */
export async function locateJob(
  jobId: string,
  second: unknown,
  project?: VideoProject | null,
): Promise<{ located: LocatedMoment; index: TimelineIndex; dir: string }> {
  const dir = await workspacePath(`jobs/${jobId}`)
  const index = await loadTimelineIndex(dir, project)
  const located = locateAt(index, second)
  // Relies on a scene's index being its position in index.scenes, as buildTimelineIndex writes it.
  const scene = located.scene && index.scenes[located.scene.index]
  if (scene && (await isCodeNewer(dir, scene))) located.changedSinceRender = true
  return { located, index, dir }
}

/**
 * Compares content, not file times: saving the same text again is no change. A scene without a
 * hash, or a file that cannot be read, counts as unchanged.
 */
async function isCodeNewer(dir: string, { sourceFile, sourceSha256 }: TimelineScene): Promise<boolean> {
  if (!sourceFile || !sourceSha256) return false
  const code = await readFile(join(dir, sourceFile), "utf8").catch(() => null)
  return code !== null && sha256(code) !== sourceSha256
}
