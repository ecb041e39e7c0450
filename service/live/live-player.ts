export { themeableScenes } from "./themeable-scenes.ts"
