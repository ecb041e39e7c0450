// Agent tools cannot be installed from here yet: every request is refused before anything starts.
import { missingFeature } from "../../../base/messages/missing-feature.ts"

export const installDefinition = missingFeature("Agent 安装")
export const startCliInstall = missingFeature("Agent 安装")
