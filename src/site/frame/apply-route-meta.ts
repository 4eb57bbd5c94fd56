/*
 * Keeps the document head in step with the current page by looking up the page's title and
 * description and writing them into the tags that carry them. Tags are found or created on demand
 * and then overwritten, so repeated navigation updates one set instead of piling up copies.
 */
import { SITE_ORIGIN } from '@/foundation/deployment/platform-addresses'
import { metaOf } from './route-meta'

/**
 * The key goes into the selector unescaped, so it must not contain a double quote.
 */
function headElement(tag: 'meta' | 'link', attribute: string, key: string): Element {
  const existingTag = document.head.querySelector(`${tag}[${attribute}="${key}"]`)
  if (existingTag) return existingTag
  const createdTag = document.createElement(tag)
  createdTag.setAttribute(attribute, key)
  return document.head.appendChild(createdTag)
}

function setMetaTag(attribute: 'name' | 'property', key: string, content: string): void {
  headElement('meta', attribute, key).setAttribute('content', content)
}

/** Writes a page's title, description, social tags and canonical address. */
export function applyRouteMeta(path: string): void {
  const { title, description } = metaOf(path)
  // The home page's address is the bare origin, without a trailing slash; '/faq' gives the origin
  // followed by '/faq'.
  const address = path === '/' ? SITE_ORIGIN : SITE_ORIGIN + path
  document.title = title
  setMetaTag('name', 'description', description)
  setMetaTag('property', 'og:title', title)
  setMetaTag('property', 'og:description', description)
  setMetaTag('property', 'og:url', address)
  setMetaTag('name', 'twitter:title', title)
  setMetaTag('name', 'twitter:description', description)
  headElement('link', 'rel', 'canonical').setAttribute('href', address)
}
