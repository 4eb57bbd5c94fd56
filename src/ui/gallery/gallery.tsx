import { ActionsSection } from '@/ui/gallery/actions-section'
import { FormsSection } from '@/ui/gallery/forms-section'
import { LayersSection } from '@/ui/gallery/layers-section'
import { ListsSection } from '@/ui/gallery/lists-section'
import { StatesSection } from '@/ui/gallery/states-section'
import { Toaster } from '@/ui/toaster'

/** Every control in its states, for looking at them together while changing one. */
export function Gallery() {
  return (
    <main className="mx-auto flex max-w-6xl flex-col gap-12 px-4 py-8 sm:px-6">
      <ActionsSection />
      <FormsSection />
      <LayersSection />
      <ListsSection />
      <StatesSection />
      <Toaster />
    </main>
  )
}
