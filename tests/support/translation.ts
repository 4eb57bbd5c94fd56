/*
 * Swaps text nodes for `font` elements that hold altered copies, so that page code which kept the
 * old node writes to one that is no longer shown.
 */
import type { Page } from '@playwright/test'

/** Puts other texts in place of the page's, now and after each change, as browsers that translate a page do. */
export const translatePages = (page: Page) =>
  page.addInitScript(() => {
    // The observer also sees the swaps made here. Without this record each pass would translate
    // its own output again, without end.
    const translated = new WeakSet<Node>()
    const translate = (text: Text) => {
      if (
        translated.has(text) ||
        !/[a-z]/i.test(text.data) ||
        text.parentElement?.closest('script, style, [translate=no]')
      )
        return
      const translation = document.createTextNode(`${text.data}~`)
      translated.add(translation)
      const font = document.createElement('font')
      font.append(translation)
      text.replaceWith(font)
    }
    const translateAll = () => {
      const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      // Gathered first, since a swap takes the walker's current node out of the tree, which would
      // end the walk.
      const texts: Text[] = []
      while (walker.nextNode()) texts.push(walker.currentNode as Text)
      texts.forEach(translate)
    }
    let timer: ReturnType<typeof setTimeout>
    addEventListener('DOMContentLoaded', () =>
      new MutationObserver(() => {
        clearTimeout(timer)
        timer = setTimeout(translateAll, 100)
      }).observe(document.body, { subtree: true, childList: true, characterData: true }),
    )
  })
