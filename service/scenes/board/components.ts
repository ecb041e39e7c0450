// The components that a storyboard's scenes name: what draws each, and what it is for.
import { type ComponentId, componentStyles, type VisualStyle } from "../../../contracts/board/storyboard.ts"
import { TEMPLATE_ALIASES } from "./template-alias.ts"

type ComponentRecord = {
  /** A scene host of the render page, or "template:" and the built-in template that stands in for one. */
  renderer: string
  /** Shown to authoring models and agents. */
  summary: string
  /** The type of every scene that this component draws. */
  role?: "chart" | "flow"
  behaviors?: { narrationOptional?: boolean }
}

const template = (id: keyof typeof TEMPLATE_ALIASES) => `template:${TEMPLATE_ALIASES[id]}`

const RECORDS: Record<ComponentId, ComponentRecord> = {
  "external.remotion": {
    renderer: "CodeScene",
    summary: "直接播放原 Remotion 工程选中的 Composition；修改原工程后重新编译",
  },
  "scene.code": {
    renderer: "CodeScene",
    summary: "agent 为本幕直接写 TSX（任务目录 scenes/<module>.tsx），宿主叠字幕、片尾与转场",
  },
  "motion.symbol": {
    renderer: template("motion.symbol"),
    summary: "粒子符号画面：visual 选一个概念符号，可附 nodes/metrics",
  },
  "motion.diagram": {
    renderer: template("motion.diagram"),
    summary:
      "关系图示：节点、连线与版式（split/hub/pipeline/…），节点按顺序揭示；funnel/tree/beforeAfter/listEvidence/statement 的 emphasis 必须填写一个节点 id；highlight 若填写必须是节点 label 中的词",
  },
  "media.fullScene": {
    renderer: template("media.fullScene"),
    summary: "整幕配图：scene.assets 绑定 scene 槽",
  },
  "chart.metrics": {
    renderer: template("chart.metrics"),
    summary: "文字卡片风格的数字图表",
    role: "chart",
  },
  "classic.card": {
    renderer: template("classic.card"),
    summary: "文字卡片：params.role 选开场/要点/对照/结尾版式",
  },
  "classic.flow": {
    renderer: template("classic.flow"),
    summary: "文字卡片风格的流程节点",
    role: "flow",
  },
  "story.readAlong": {
    renderer: template("story.readAlong"),
    summary: "故事跟读：旁白即正文，可配 illustration 插画",
  },
  "typography.stage": {
    renderer: template("typography.stage"),
    summary: "文字舞台：诗词或知识预设（制作设定 typographyPreset）",
  },
  "media.userClip": {
    renderer: "ClipScene",
    summary: "播放用户导入的视频片段（scene.clip），可侧放标题",
  },
  "remix.passthrough": {
    renderer: "ClipScene",
    summary: "直通重制用户视频",
    behaviors: { narrationOptional: true },
  },
}

for (const record of Object.values(RECORDS)) Object.freeze(record)
export const COMPONENTS = Object.freeze(RECORDS)

/** The one style that a board's components share; null for none or several. */
export function inferStyle(board: Record<string, any>): VisualStyle | null {
  const styles = new Set<VisualStyle | null>(board.scenes.map((scene: any) => styleOf(scene?.component?.id)))
  styles.delete(null)
  const [style] = styles
  return styles.size === 1 ? style : null
}

function styleOf(id = ""): VisualStyle | null {
  return Object.hasOwn(componentStyles, id) ? componentStyles[id as ComponentId] : null
}
