/** Writes a work's storyboard out of its document. There is no author yet who could. */
export async function authorFromDocument(_jobId: string): Promise<never> {
  throw new Error("还不能从文档自动编写分镜，请先导入分镜再制作")
}
