/**
 * Runs a task for every item, several at a time, and answers the failures. After a failure no further one begins; a task
 * that has to clean up before it fails calls `stop` first.
 */
export async function sideBySide<Item>(
  items: Iterable<Item>,
  width: number,
  task: (item: Item, stop: () => void) => Promise<void>,
): Promise<unknown[]> {
  const waiting = [...items]
  const failures: unknown[] = []
  const stop = () => void waiting.splice(0)
  const work = async () => {
    while (waiting.length) {
      try {
        await task(waiting.shift()!, stop)
      } catch (error) {
        stop()
        failures.push(error)
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(width, waiting.length) }, work))
  return failures
}
