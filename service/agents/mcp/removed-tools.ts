/**
 * Leads an agent from a tool name that is no longer offered to the tools that do its work now. The
 * dispatch looks here after it has failed to find the name among its own tools, so an entry has no
 * effect while a tool of that name exists. The listed tools become next actions, and the hint goes
 * into the failure's parameters.
 */
const FROM_STORYBOARD = { tools: ["make_video"], hint: "改用 make_video({storyboard})" }
/**
 * Shared by two old names: `create_project_from_document` and `make_video_from_document` both
 * yield the next action `make_video`.
 */
const FROM_DOCUMENT = { tools: ["make_video"], hint: "改用 make_video({filePath|text})" }

/** Names that agents may remember from earlier versions, and what takes their place. */
export const REMOVED_TOOLS: Record<string, { tools: string[]; hint: string }> = {
  get_capabilities: {
    tools: ["list_templates", "get_scene_runtime"],
    hint: "组件与模板用 list_templates，幕代码接口用 get_scene_runtime",
  },
  get_capability: { tools: ["get_scene_runtime"], hint: "改读 get_scene_runtime" },
  validate_storyboard: { tools: ["import_storyboard"], hint: "改用 import_storyboard({dryRun:true})" },
  update_storyboard: { tools: ["import_storyboard"], hint: "改用 import_storyboard({jobId, storyboard})" },
  render_project: { tools: ["make_video"], hint: "改用 make_video({jobId})（默认只编译）；导出 MP4 加 export:true" },
  make_video_from_storyboard: FROM_STORYBOARD,
  make_video_from_document: FROM_DOCUMENT,
  create_project_from_storyboard: FROM_STORYBOARD,
  create_project_from_document: FROM_DOCUMENT,
  list_jobs: { tools: ["get_job"], hint: "省略 jobId 调用 get_job 即列出任务" },
  job_events: { tools: ["wait_job"], hint: "给 wait_job 传 since 事件游标" },
  list_gaps: { tools: ["report_gap"], hint: '改用 report_gap({mode:"list"})' },
  preview_capability: { tools: ["preview_scene"], hint: "改用 preview_scene({jobId|module, frame})" },
}
