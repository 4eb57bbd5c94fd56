/**
 * A browser that translates a page puts texts of its own in place of React's, which then fails to find them and takes the page
 * down, or goes on writing to texts that nobody sees: a till would record no sale, and a button name an old sum. So React's text
 * returns to its place as soon as React needs it, and the browser translates it anew.
 */
export function bearTranslation(): void {
  const { insertBefore, removeChild } = Node.prototype
  const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, 'nodeValue')
  const translations = new WeakMap<Node, ChildNode>()
  /** One translation may stand for several texts. */
  const translated = new WeakMap<ChildNode, Node[]>()

  new MutationObserver((records) => {
    const added = new Set<ChildNode>()
    for (const { addedNodes } of records)
      for (const node of addedNodes) if (node instanceof HTMLFontElement) added.add(node)
    if (added.size === 0) return
    for (const { removedNodes, addedNodes, previousSibling, nextSibling } of records) {
      const beside = [...addedNodes, previousSibling, nextSibling] as ChildNode[]
      const translation = beside.find((node) => added.has(node))
      if (!translation) continue
      for (const text of removedNodes) translations.set(text, translation)
      translated.set(translation, [...(translated.get(translation) ?? []), ...removedNodes])
    }
  }).observe(document, { childList: true, subtree: true })

  const putBack = (text: Node | null) => {
    const translation = text && translations.get(text)
    if (translation?.parentNode) translation.replaceWith(...(translated.get(translation) ?? []))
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
