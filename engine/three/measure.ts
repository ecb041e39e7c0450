import type { CanvasProps } from "@react-three/fiber"

/**
 * Measures the canvas at once. The browser's own observer waits for the next picture on the screen, which doesn't come
 * while a frame is held.
 */
export function createMeasure(): { options: CanvasProps["resize"]; again(): void; isVisible(): boolean } {
  const observers = new Set<() => void>()
  let element: HTMLElement | undefined
  class Observer implements ResizeObserver {
    measure: () => void
    constructor(measure: ResizeObserverCallback) {
      // What it would be told isn't looked at: the element is measured.
      this.measure = () => measure([], this)
    }
    observe(observed: Element) {
      element = observed as HTMLElement
      observers.add(this.measure)
      this.measure()
    }
    unobserve() {}
    disconnect() {
      observers.delete(this.measure)
    }
  }
  return {
    // A player may scale the whole film; the scene's size is the one before that.
    options: { polyfill: Observer, offsetSize: true, debounce: 0, scroll: false },
    again: () => {
      for (const measure of [...observers]) measure()
    },
    isVisible: () => !!element?.offsetWidth && !!element.offsetHeight,
  }
}
