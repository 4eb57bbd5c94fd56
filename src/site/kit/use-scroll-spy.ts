import { useEffect, useRef, useState } from 'react'

/** Tells which of `count` sections last crossed the middle of the viewport. A new `key` means other sections. */
export function useScrollSpy(count: number, key?: string) {
  const [active, setActive] = useState(0)
  const refs = useRef<(HTMLElement | null)[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the elements in `refs`.
  useEffect(() => {
    if (typeof IntersectionObserver === 'undefined') return
    const sections: Element[] = refs.current.slice(0, count).filter((section) => section !== null)
    const observer = new IntersectionObserver(
      (entries) => {
        for (const entry of entries) if (entry.isIntersecting) setActive(sections.indexOf(entry.target))
      },
      { rootMargin: '-40% 0px -45% 0px', threshold: 0 },
    )
    for (const section of sections) observer.observe(section)
    return () => observer.disconnect()
  }, [count, key])
  const bind = (index: number) => (element: HTMLElement | null) => {
    refs.current[index] = element
  }
  return { active, bind, refs }
}
