/**
 * Puts the elements in which the film stands back as soon as a scene has taken them away. The answer is asked after each
 * frame: whether that happened since the last time.
 */
export function keepInPlace(host: Element): () => boolean {
  const picture = host.lastElementChild!
  const kept = new Set<Node>([...host.children, document.head])
  for (let node: Node | null = host; node && node !== document; node = node.parentNode) kept.add(node)

  let wasTaken = false
  let shown: Node[] = []
  const putBack = (records: MutationRecord[]) => {
    for (const { target, removedNodes } of records) {
      if (target === picture) shown = [...removedNodes, ...shown]
      for (const node of removedNodes) {
        if (node.parentNode || !kept.has(node)) continue
        target.appendChild(node)
        wasTaken = true
      }
    }
  }
  const observer = new MutationObserver(putBack)
  for (const node of kept) observer.observe(node.parentNode!, { childList: true })
  observer.observe(picture, { childList: true })

  return () => {
    putBack(observer.takeRecords())
    // Between films it may be empty, after a frame it is not.
    const [last] = shown
    if (last && !picture.hasChildNodes()) {
      picture.appendChild(last)
      wasTaken = true
    }
    const answer = wasTaken
    wasTaken = false
    shown = []
    return answer
  }
}
