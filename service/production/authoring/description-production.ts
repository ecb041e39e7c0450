/** Makes a work out of a one-line description. There is no author yet who could. */
export async function produceDescriptionJob(_id: string, _options: object = {}): Promise<never> {
  throw new Error("还不能按一句话描述自动制作，请先导入分镜再制作")
}
