// What an agent reads when it needs it: failures point here.
import { AGENT_NOTES_GUIDE } from "../../notes/handoff-texts.ts"

/**
 * Turns each argument into one Markdown bullet. An item has to stay on a single line, since a line
 * break inside it would not get a bullet of its own. Items that contain double quotes are written
 * in single quotes, so that the examples can be copied without escapes.
 */
const list = (...items: string[]) => items.map(item => `- ${item}`).join("\n")

export const GUIDE_SECTIONS: Record<string, { title: string; text: string }> = {
  music: {
    title: "配乐与声音",
    text: list(
      '配乐由 settings.musicFile 决定："library:<id>"（曲目见 sorvane://music）、"library:none" 或已导入的文件名；音量是 musicVolume（0～0.5）。分镜里的 music.mood 只是意向。',
      "musicFile 留空时从曲库自动配一首，旁白说话时它自动压低。",
      "每幕的 narration 逐句配音并生成字幕；不写 duration 的幕随旁白定长，要多停一会儿用 hold（秒）。写了固定 duration 的幕会截断过长的旁白。只有改过的句子会重新配音。",
      "语速是 speechRate（120～360，220 为常速），句间停顿是 sentenceGapSeconds。voiceMuted 为 true 时只留字幕与配乐；narration 为 false 时不配音也没有字幕。本机有哪些配音见 sorvane://environment；系统语音仅适合试听。",
      "幕代码可以自己发声：从 remotion 引入 Audio，src 用 data: 地址；网络地址和工作区外的文件会被拒绝。",
    ),
  },
  assets: {
    title: "图片、视频与图标",
    text: list(
      "文件先放进工作区，再 import_asset({filePath}) 得到 assetId。图片（PNG、JPEG、WebP、SVG）不超过 20 MB、2000 万像素；视频不超过 60 秒、500 MB；幕内音频不超过 300 秒。背景音乐用 import_music。",
      '在一幕里写 assets:[{slot:"figure", assetId, fit:"contain"}]，幕代码用 <Media asset={assets(input).figure} frame={input.frame} /> 画出来（两者都来自 @quenlomir/scene）。随包模板只画它自己的槽位，用 list_templates({id}) 查。',
      '整幕播放一段视频：component:{id:"media.userClip", params:{}}、duration:{mode:"clip"}、clip:{assetId, startSeconds, endSeconds}，旁白不能为空；超过 30 秒要写 clip.maxSeconds:60。',
      'search_icons({query}) 按中英文查图标。幕代码里直接写 <Icon name="star-fill" />；要放进槽位就先 import_asset({icon, color})。',
      "SVG 导入时会去掉脚本和外部地址；带 DOCTYPE 的要先删掉那一行。来源与许可如实写进 sourceUrl、credit、license，不知道就不写。",
    ),
  },
  design: {
    title: "画幅、配色与片尾",
    text: list(
      "设定写在 make_video 的 settings 或 codeDir 的 settings.json 里，只写要改的键；全部键见 sorvane://schema/settings。",
      '画幅用 aspectPreset（"16:9"、"9:16"、"1:1"）；自己写 width、height 时只能取 1920、1080、1280、720。fps 取 24、25、30、60。',
      'platform（"douyin"、"channels"、"xiaohongshu"、"bilibili"、"generic"）为平台界面留出安全区。主体放进 useScene(input).box，尺寸按它的宽高算，不写死像素，换画幅才不会出界。',
      "theme 有 background、accent、text、muted 四个 #RRGGBB，可以只给一个。幕代码从 input.theme 取色，用户才能一键换配色；只改一段的颜色用 settings.rangeThemes。",
      '影片默认带 4.9 秒片尾，brandOutro:"off" 关闭；片尾语言是 language（"zh" 或 "en"）。',
      '转场写在前一幕的 transition：{kind:"crossfade" 或 "wipe", duration:秒, overlap:"trim"}；不写就是硬切。trim 让两幕重叠，全片相应变短。',
    ),
  },
  errors: {
    title: "出错了怎么办",
    text: list(
      "失败的回答带 code、message、hint 和 nextActions；errors 里逐条给出 sceneId、path（字段）或 file、line（代码）。先照 hint 改，不要原样重试。warnings 不阻断。",
      "INVALID_ARGUMENT：按工具的输入 schema 改 path 指出的参数。分镜的错误用 import_storyboard({storyboard, codeDir, dryRun:true}) 一次查全。",
      "PATH_OUTSIDE_WORKSPACE、FILE_NOT_FOUND：文件须在工作区里，位置见 sorvane://guide。",
      "CODE_MODULE_MISSING：params.module 既不是随包模板，codeDir 顶层也没有 <module>.tsx。",
      "扫描或编译错误：一幕一个文件，不能用相对路径 import、网络、系统时间和 Math.random；名单见 sorvane://contract/whitelist，随机用 seeded(input.seed)。",
      'CODE_RUNTIME_ERROR：能编译但画的时候出错，影片里这一幕会是一张占位卡。status 为 compiled 不代表没有这类错误：用 wait_job({jobId, waitFor:"verified"}) 读 runtimeErrors，改好再交付。',
      "PREVIEW_BLANK_FRAME：这一帧几乎是空的。没有旁白的幕里 reveal 一直是 0，改用 t 或 timeline。",
      "JOB_BUSY：先 wait_job，结束后再提交。REQUEST_ID_CONFLICT：内容变了就换一个 requestId。",
      "DURATION_MISMATCH：超过了 maxDurationSeconds。用 estimate_duration 看每幕多长、要减多少秒。",
    ),
  },
  notes: { title: "处理批注", text: AGENT_NOTES_GUIDE },
  craft: {
    title: "把画面做好",
    text: list(
      "一幕只讲一件事，先定主体再定动作。画面文字少而大：标题不小于画面短边的 6%，正文不小于 3%。",
      "动作要有先后：主体先到，说明随后，最后留一秒让人读完。进场用缓动（timeline 的 ease），不要所有东西同时淡入。",
      "相邻的幕换构图，不换配色和字体。连续三幕同一个模板就像幻灯片了。",
      "数字、引文和事实只用用户给的，不编造。",
      "模板的参数用 list_templates({id}) 查；要改画法先 fork_template。单项技巧见 sorvane://contract/effects-index。",
      "常改的文字和数字放进 params.props，并在 meta.params 里声明，用户就能在工作台里自己调。",
      "交付前用 preview_scene({jobId, atSeconds}) 看每一幕的开头、中间和结尾：文字有没有出界、互相遮挡或看不清。",
    ),
  },
}
