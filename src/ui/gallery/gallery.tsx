/*
 * Builds the gallery page: a header with two sample actions, then the sections one below the
 * other. The sections take no props and keep their state to themselves, so one can be moved or
 * left out without touching the rest.
 */
import { Plus } from 'lucide-react'
import { Button } from '@/ui/button'
import { ActionsSection } from '@/ui/gallery/actions-section'
import { FiguresSection } from '@/ui/gallery/figures-section'
import { FormsSection } from '@/ui/gallery/forms-section'
import { LayersSection } from '@/ui/gallery/layers-section'
import { ListsSection } from '@/ui/gallery/lists-section'
import { RecordSection } from '@/ui/gallery/record-section'
import { StatesSection } from '@/ui/gallery/states-section'
import { PageHeader } from '@/ui/page-header'
import { Toaster } from '@/ui/toaster'

/** Every control in its states, for looking at them together while changing one. */
export function Gallery() {
  // The toaster stands once beside the sections, for the messages that the layers and lists
  // sections raise.
  return (
    <main className="mx-auto flex max-w-6xl flex-col gap-12 px-4 py-8 sm:px-6">
      <PageHeader
        title="Controls"
        description="Everything that screens are built from, in its states."
        actions={
          <>
            <Button>Import</Button>
            <Button variant="primary" icon={<Plus />}>
              Add product
            </Button>
          </>
        }
      />
      <ActionsSection />
      <FormsSection />
      <LayersSection />
      <ListsSection />
      <RecordSection />
      <FiguresSection />
      <StatesSection />
      <Toaster />
    </main>
  )
}
