import { settledPage } from './stack'

/** Reports what has moved on the screen without being scrolled. TypeScript doesn't know this interface yet. */
interface LayoutShift extends PerformanceEntry {
  hadRecentInput: boolean
  /** Older browsers don't say what has moved. */
  sources?: { previousRect: DOMRectReadOnly; currentRect: DOMRectReadOnly }[]
}

/**
 * Ignores taps on rows that have moved a moment before, for example because a late reply has added one above them: the
 * person was aiming at what was there before. Only Chromium reports such moves.
 */
export function ignoreTapsOnMovedRows() {
  let moved = { time: -Infinity, top: 0 }
  let tappedPage = settledPage()

  function notice(shifts: PerformanceEntryList) {
    for (const { startTime, hadRecentInput, sources = [] } of shifts as LayoutShift[]) {
      // People expect what their own tap or typing moves, such as a section that unfolds. But if it has opened another
      // page, a late reply has moved the rows there.
      if (hadRecentInput && tappedPage === settledPage()) continue
      const tops = sources
        // Icons move by a pixel when their font arrives.
        .filter(({ previousRect, currentRect }) => Math.abs(previousRect.top - currentRect.top) > 10)
        .flatMap(({ previousRect, currentRect }) => [previousRect, currentRect])
        // A rectangle is empty if it lies outside the screen.
        .flatMap(({ top, height }) => (height ? top : []))
      if (tops.length) moved = { time: startTime, top: Math.min(...tops) }
    }
  }
  const observer = new PerformanceObserver((shifts) => notice(shifts.getEntries()))
  observer.observe({ type: 'layout-shift' })

  const heedClick = (event: MouseEvent) => {
    notice(observer.takeRecords())
    tappedPage = settledPage()
    const isOnPage = (event.target as Element).closest('main, .van-popup')?.matches('main')
    // A tap takes about 100 ms: this one began less than 250 ms after the move.
    if (!isOnPage || event.clientY < moved.top || event.timeStamp - moved.time > 350) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('click', heedClick, { capture: true })
  // Like double taps, never ignores the next tap after typing.
  const forgetMoves = () => {
    observer.takeRecords()
    moved.time = -Infinity
  }
  window.addEventListener('input', forgetMoves, { capture: true })
}
