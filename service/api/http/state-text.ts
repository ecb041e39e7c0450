// The workbench's state is by far the largest answer and the one asked for most. Nearly all of it are the records of works,
// which stay the same objects for as long as their files do.
const texts = new WeakMap<object, Uint8Array>()
const COMMA = Buffer.from(",")

/** The same JSON as of any other answer. */
export function stateJson({ jobs, ...state }: { jobs: readonly object[] }): Buffer {
  const parts: Uint8Array[] = [Buffer.from(`${JSON.stringify(state).slice(0, -1)},"jobs":[`)]
  for (const job of jobs) parts.push(recordJson(job), COMMA)
  if (jobs.length) parts.pop()
  parts.push(Buffer.from("]}"))
  return Buffer.concat(parts)
}

function recordJson(job: object): Uint8Array {
  const known = texts.get(job)
  if (known) return known
  const text = Buffer.from(JSON.stringify(job))
  // What can still change must be written anew.
  if (Object.isFrozen(job)) texts.set(job, text)
  return text
}
