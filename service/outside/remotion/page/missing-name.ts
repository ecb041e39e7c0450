/** Stands for a name that a package imports and the engine lacks. Most projects never use what needs it. */
export function missingName(packageName: string, name: string) {
  const fail = () => {
    throw new Error(`EXTERNAL_REMOTION_EXPORT_MISSING: ${packageName} 用到了宿主 remotion 不导出的 ${name}`)
  }
  // biome-ignore lint/complexity/useArrowFunction: it may be called with `new`
  return new Proxy(function () {}, { apply: fail, construct: fail, get: fail })
}
