import { doctor } from "../service/production/environment-check.ts"

export async function listCapabilities() {
  const report: any = await doctor()
  return { body: { ok: true, ...report }, text: JSON.stringify(report, null, 2) }
}
