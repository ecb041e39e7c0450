/** Where the code runs. Whatever is no render is a player: there is no studio. */
export function getRemotionEnvironment() {
  const isRendering = typeof window !== "undefined" && window.sorvane_setup !== undefined
  return { isRendering, isPlayer: !isRendering, isStudio: false, isReadOnlyStudio: false }
}
