/** React marks the texts that it will write to. */
const isReacts = (node: Node) =>
  node instanceof Text && Object.keys(node).some((key) => key.startsWith('__reactFiber$'))

/** Some browsers put a translation into a `<font>`, others into a new text. */
const isTranslation = (node: Node) =>
  node instanceof HTMLFontElement || (node instanceof Text && !isReacts(node))

/**
 * A browser that translates a page puts texts of its own in place of React's, which then fails to find them and takes the page
 * down, or goes on writing to texts that nobody sees: a till would record no sale, and a button name an old sum. So React's text
 * returns to its place as soon as React needs it, and the browser translates it anew.
 */
export function bearTranslation(): void {
  const { insertBefore, removeChild } = Node.prototype
  const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, 'nodeValue')
  /** By React's text. */
  const translations = new WeakMap<Node, ChildNode>()
  /** React's texts, by what stands for them. A sentence may be several. */
  const originals = new WeakMap<Node, Node[]>()

  new MutationObserver((records) => {
    const added = new Set<Node>()
    for (const { addedNodes } of records) {
      for (const node of addedNodes) if (isTranslation(node)) added.add(node)
    }
    if (added.size === 0) return
    for (const { removedNodes, addedNodes, previousSibling, nextSibling } of records) {
      // What was translated is translated anew, or shown as it was.
      const texts = [...removedNodes].flatMap((node) => originals.get(node) ?? (isReacts(node) ? node : []))
      const beside = [...addedNodes, previousSibling, nextSibling] as ChildNode[]
      const translation = beside.find((node) => added.has(node))
      if (!translation || texts.length === 0) continue
      for (const text of texts) translations.set(text, translation)
      originals.set(translation, [...(originals.get(translation) ?? []), ...texts])
    }
  }).observe(document, { childList: true, subtree: true })

  const putBack = (text: Node | null) => {
    let one = text && translations.get(text)
    if (!text || !one?.parentNode || text.parentNode) return
    // The first of several translations may have the whole sentence.
    while (one.previousSibling && originals.has(one.previousSibling)) one = one.previousSibling
    while (one) {
      const next: ChildNode | null = one.nextSibling
      const texts = originals.get(one)
      if (!texts) return
      originals.delete(one)
      one.replaceWith(...texts)
      one = next
    }
  }

  Node.prototype.insertBefore = function <Child extends Node>(child: Child, next: Node | null): Child {
    putBack(next)
    return insertBefore.call(this, child, next?.parentNode === this ? next : null) as Child
  }
  Node.prototype.removeChild = function <Child extends Node>(child: Child): Child {
    putBack(child)
    return child.parentNode === this ? (removeChild.call(this, child) as Child) : child
  }
  Object.defineProperty(Node.prototype, 'nodeValue', {
    ...nodeValue,
    set(this: Node, value: string | null) {
      putBack(this)
      nodeValue?.set?.call(this, value)
    },
  })
}
