import { registerRoot } from "../engine/timeline/index.ts"
import { RemotionRoot } from "./root.tsx"

registerRoot(RemotionRoot)
