/*
 * Lays out a legal page from plain data: a header, the numbered sections, and a footer with a
 * closing panel and links to related documents. Header and footer are built here and handed to
 * `NumberedDocument`, so a change to the layout or to the sample-text notice reaches each page
 * that uses it.
 */
import type { ReactNode } from 'react'
import { type DocumentSection, NumberedDocument } from '../blocks/numbered-document'
import { Section } from '../blocks/section'
import { SitePage } from '../blocks/site-page'
import { Eyebrow } from '../kit/eyebrow'
import { LandingButton } from '../kit/landing-button'

interface Props {
  title: string
  standfirst: ReactNode
  /**
   * Printed as given, neither parsed nor formatted.
   */
  effectiveDate: string
  sections: DocumentSection[]
  closing: { heading: string; body: ReactNode }
  /**
   * `to` is also the React key, so two siblings must not share a path.
   */
  siblings: { label: string; to: string }[]
}

export function LegalDocument({ title, standfirst, effectiveDate, sections, closing, siblings }: Props) {
  const header = (
    <header className="mv-reveal grid gap-5 border-(--lp-line) border-b pb-10">
      <Eyebrow>Legal</Eyebrow>
      <h1 className="lp-h2">{title}</h1>
      <p className="lp-lead">{standfirst}</p>
      <p className="lp-index">Effective {effectiveDate}</p>
      <p className="lp-tile lp-tile--on text-sm">
        <b>Sample text.</b> It is not legal advice, and stands here until the operator of this site replaces
        it with their own.
      </p>
    </header>
  )
  // The “Also read” caption stands even when `siblings` is empty.
  const footer = (
    <>
      <div className="lp-dark rounded-3xl p-7 md:p-10">
        <h2 className="lp-h3 mb-3">{closing.heading}</h2>
        <div className="lp-body">{closing.body}</div>
      </div>
      <div className="lp-hero-ctas">
        <span className="lp-caption max-md:w-full">Also read</span>
        {siblings.map(({ label, to }) => (
          <LandingButton key={to} variant="secondary" to={to}>
            {label}
          </LandingButton>
        ))}
      </div>
    </>
  )
  return (
    <SitePage label={title}>
      <Section tight>
        <NumberedDocument sections={sections} header={header} footer={footer} />
      </Section>
    </SitePage>
  )
}
