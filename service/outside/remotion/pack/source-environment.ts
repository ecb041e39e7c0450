// What a project's own sources see as their environment. Many register one composition for the render service and all
// others only while somebody works on the film. Installed packages keep to "production", which makes them the fast ones.

export const ENVIRONMENT_MODULE = "external-environment"
export const environmentSource = `export const process = { env: { NODE_ENV: "development" } }`

const OWN_BINDING = /(?<!declare\s+)\b(?:const|let|var|function|import|\* as)\s+process\b|[{,]\s*process\s*[,}]/
const COMMON_JS = /\bmodule\.exports\b|^\s*exports\.\w/m

/** An import at the end counts from the first line on, and moves none. */
export function withSourceEnvironment(code: string): string {
  if (!code.includes("process.env") || OWN_BINDING.test(code) || COMMON_JS.test(code)) return code
  return `${code}\nimport { process } from "${ENVIRONMENT_MODULE}"`
}
