/**
 * A browser that translates a page puts texts of its own in place of React's, which then fails to find them and takes the page
 * down: a till would record no sale. What comes before such a text goes to the end of its element instead.
 */
export function bearTranslation(): void {
  const { insertBefore, removeChild } = Node.prototype
  Node.prototype.insertBefore = function <Child extends Node>(child: Child, next: Node | null): Child {
    return insertBefore.call(this, child, next?.parentNode === this ? next : null) as Child
  }
  Node.prototype.removeChild = function <Child extends Node>(child: Child): Child {
    return child.parentNode === this ? (removeChild.call(this, child) as Child) : child
  }
}
