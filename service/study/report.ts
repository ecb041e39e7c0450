// The worksheet that an author fills in after looking at a study's contact sheets.
import { cli, commandLine, type Measurements, readMeasurements, saveText, tableRow } from "./lib.ts"
import { measurementRows } from "./measurement-rows.ts"

/**
 * This list, the checks and the layouts below are fixed text, not read from the code they
 * describe. A change to the components has to be carried over by hand.
 */
export const KNOWN_COMPONENTS =
  "motion.symbol / motion.diagram / media.fullScene / classic.card / classic.flow / chart.metrics / story.readAlong / typography.stage / media.userClip / remix.passthrough"
export const KNOWN_CHECKS = "dwell / captionBeats / occlusion / reveal / cuts（delivery 另查字幕可见与幕代码确定性）"
const RELATION_LAYOUTS = "split / hub / pipeline / sequence / funnel / tree / beforeAfter / listEvidence / statement"

/**
 * The separator row takes its width from the head, so rows must have as many cells as the head
 * does. Cells aren't escaped, and a "|" inside one would split it.
 */
const table = (head: string[], rows: string[][]) =>
  [head, head.map(() => "---"), ...rows].map(cells => tableRow(...cells)).join("\n")
/**
 * The same array stands in all three places. That works because table only reads it; changing one
 * row would change the others.
 */
const threeOf = (row: string[]) => [row, row, row]

/**
 * The whole report is one template literal: blank lines and line starts are part of the Markdown,
 * and backticks within it must stay escaped. Only the first table depends on the argument. Without
 * measurements it is still complete, with dashes for the numbers, and the blank rows and boxes are
 * left for the author.
 */
export const renderReport = (measurements: Measurements = {}) => `# 参考片编排学习报告

本报告只保留测量数字、抽象规则和人工复核问题；不记录来源身份、文件信息、台词或具体画面。

## 一、测量结果

${table(["指标", "本地测量"], measurementRows(measurements))}

> 切镜原始命中数与合并后的连续命中簇是两种测量，均不等同于人工镜头数；切镜中位数只统计相邻原始检测点。字幕带差分包含首尾边界和空白带，不能据此判断文字内容或小标题变化。

## 二、三条逻辑线

### 1. 整片论证线

- [ ] 开头提出了什么问题、冲突或承诺？
- [ ] 中段分几层展开，各层之间是什么关系？
- [ ] 结尾如何收束、回扣开头并给出行动？

### 2. 图内关系线

- [ ] 这一拍开始时，观众已经认识哪些对象？
- [ ] 这一拍只新增了哪一个对象、关系或状态？
- [ ] 顺序、分支、关联和已确认的状态，是否用不同的动作表示？

### 3. 镜头间延续线

- [ ] 同一个问题是否留在同一个舞台上，只改变正在讲的部分？
- [ ] 已认识的对象是否保持位置、颜色和身份？
- [ ] 整体、局部、证据、回到整体，是怎样衔接的？

## 三、三层文字

- [ ] **底部字幕**：一拍一个短语；记录中位时长、字数，以及是否来得及读完。
- [ ] **画面内小标题**：跟随论证的节点；记录更换的频率，以及只强调一个重点的规则。
- [ ] **图内标签与编号**：标出对象、关系和展开顺序；核对编号是否与开头的陈述一致。

## 四、可复用的排布语法

- [ ] 左到右带编号流水线
- [ ] 中心节点发散的图标环
- [ ] 多源汇聚漏斗
- [ ] 扇出再合并的树
- [ ] 左右两栏对照
- [ ] 前后变换
- [ ] 编号列表配右侧证据卡
- [ ] 三张卡片的清单
- [ ] 大字陈述

## 五、源码对照出的缺口

${table(["需求", "当前代码", "缺口"], threeOf(["", "", ""]))}

已知原语核对（以下是生成报告时的代码快照，人工填写前按相对位置复核）：

- [ ] 内置组件（\`contracts/board/components\`）：${KNOWN_COMPONENTS}
- [ ] 幕代码（\`scene.code\`，起点见 \`templates/scenes/\`）：内置组件做不到的画面
- [ ] 检查（\`service/checks/\`）：${KNOWN_CHECKS}
- [ ] 关系排布（\`templates/scenes/relation-map.tsx\`）：${RELATION_LAYOUTS}

## 六、结论与任务卡草稿

先把每条观察改写成一句不依赖来源的规则，再决定它落在哪里：可测量、可自动拒绝的底线放进检查引擎；论证、取舍和人工看片的方法放进 skill；缺少原语时，两处可能都要改。

${table(["抽象规则", "数字或逐拍证据", "落点", "验收方法"], threeOf(["", "", "[ ] 检查引擎\u3000[ ] skill 修改", ""]))}

任务卡模板：

- **目标**：把哪条抽象规则变成可重复的能力。
- **边界**：不保留来源的画面或台词；不把改动扩大到无关的原语。
- **实现**：检查引擎的错误码、底线和测试，或 skill 的决策步骤与复核清单。
- **验收**：对照本地观察表逐拍核对；自动检查与人工判断分开记录；生成成功不能代替看片。
`

/**
 * Reads the saved measurements first, so a missing or malformed file leaves an earlier report as
 * it was. It doesn't need comparison.md. The answer is the bare file name, which keeps the
 * folder's path out of what the command prints.
 */
export async function writeReport(folder: string): Promise<string> {
  await saveText(folder, "report.md", renderReport(await readMeasurements(folder)))
  return "report.md"
}

export const main = (args: string[]) =>
  cli(async () => `${await writeReport(commandLine(args, "report <study-dir>").subject)}\n`)
