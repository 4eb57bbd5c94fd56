const waiting: (() => void)[] = []

function goOn() {
  waiting.shift()?.()
  if (waiting.length) setImmediate(goOn)
}

/**
 * Lets everybody else's requests go first. Of all the feeds that are being read, one goes on in each turn of the event
 * loop: however many stores read theirs at once, a till waits for a piece of one.
 */
export const pause = () =>
  new Promise<void>((resolve) => {
    if (waiting.push(resolve) === 1) setImmediate(goOn)
  })
