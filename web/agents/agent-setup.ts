export { copyText } from "../common/clipboard.ts"
