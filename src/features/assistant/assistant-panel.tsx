/*
 * Shows the chat in a corner, as a large dialog or shrunk to a pill. Questions from the input and
 * from the message list go through `ask` into the chat hook, whose messages and loading state feed
 * the list and the progress display. The draft and the choice of view live here, so they outlast
 * minimising but not closing, which unmounts the panel.
 */
import { History, Maximize2, Minimize2, Minus, SquarePen, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useAssistantPanel } from '@/services/assistant/assistant-panel'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { AssistantProgress, useProgressPhase } from './assistant-progress'
import { ChatMessages } from './chat-messages'
import { AssistantHistoryPanel } from './history/assistant-history-panel'
import { CORNER, MinimisedPill, PanelHeader, PanelRail } from './panel-parts'
import { progressPhasesFor } from './progress-phases'
import { QuestionInput } from './question-input'
import { useAssistantChat } from './use-assistant-chat'
import { useStoredFlag } from './use-stored-flag'

export default function AssistantPanel() {
  const name = useAssistantDisplayName()
  const { close, prefillTick, consumePrefill, consumeExpandIntent } = useAssistantPanel()
  // The launcher keys this panel by store, so a switch of store mounts it anew, and the draft and
  // the views below start over.
  const chat = useAssistantChat()
  const { isOn: isExpanded, set: setExpanded, setUnstored: showExpanded } = useStoredFlag('expanded')
  const [text, setText] = useState('')
  const [showsHistory, setShowsHistory] = useState(false)
  const [isMinimised, setIsMinimised] = useState(false)
  const input = useRef<HTMLTextAreaElement>(null)
  // The phases follow the latest question of the user, also in a chat loaded from the history.
  // Before the first question they are worked out from empty text.
  const phases = progressPhasesFor(chat.messages.findLast(({ role }) => role === 'user')?.content ?? '', name)
  const phase = useProgressPhase(phases, chat.isLoading)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the tick announces a new hand-over.
  useEffect(() => {
    // Runs on mount as well as on each tick, so a question handed over before the panel's code had
    // loaded is still picked up. Expansion asked for by the opener goes through the unstored
    // setter, while the panel's own buttons use `setExpanded`.
    if (consumeExpandIntent()) showExpanded(true)
    const prefill = consumePrefill()
    // Without a waiting question the draft stays as the user left it.
    if (prefill) setText(prefill)
    // There is no input to focus while the panel is minimised or shows the history in place of the
    // chat.
    input.current?.focus()
  }, [prefillTick])

  const ask = (question: string) => {
    // Emptied at once and not when the answer arrives, so the next question can be drafted during
    // the wait.
    setText('')
    void chat.send(question)
  }
  const startNewChat = () => {
    chat.reset()
    setText('')
  }
  const collapse = () => {
    setExpanded(false)
    // Also leaves the history view, so the compact panel comes back to the chat and not to the
    // list.
    setShowsHistory(false)
  }
  // Used in two places: in the rail of the expanded panel, beside the chat and without a way back,
  // and in the compact panel, where it takes the chat's place and needs one. Opening a past chat
  // leads to the conversation in both.
  const history = (onBack?: () => void) => (
    <AssistantHistoryPanel
      assistantName={name}
      activeConversationId={chat.conversationId}
      onBack={onBack}
      onOpen={(id, messages) => {
        chat.loadConversation(id, messages)
        setShowsHistory(false)
      }}
    />
  )

  // Has to stay below the hooks, whose order must not change between renders. Only the markup is
  // swapped: the component stays mounted, so the draft is kept and the pill can show that an
  // answer is pending.
  if (isMinimised)
    return (
      <MinimisedPill
        name={name}
        isPending={chat.isLoading}
        onRestore={() => setIsMinimised(false)}
        onClose={close}
      />
    )
  return (
    <>
      {isExpanded && (
        <div
          aria-hidden="true"
          onClick={collapse}
          className="fixed inset-0 z-50 bg-ink/40 motion-safe:animate-appear"
        />
      )}
      <section
        // Compact, it is no dialog: an open one would keep the till from taking scans.
        role={isExpanded ? 'dialog' : undefined}
        aria-label={`Ask ${name}`}
        className={cn(
          'flex overflow-hidden rounded-xl bg-surface shadow-pop motion-safe:animate-rise',
          isExpanded
            ? 'fixed inset-x-4 top-[calc(1rem+var(--safe-top))] bottom-[calc(1rem+var(--safe-bottom))] z-50 mx-auto max-w-5xl'
            : [CORNER, 'h-[36rem] max-h-[calc(100dvh-2rem)] w-[26rem] max-w-[calc(100vw-2rem)]'],
        )}
      >
        {isExpanded && <PanelRail onNewChat={startNewChat}>{history()}</PanelRail>}
        <div className="flex min-w-0 flex-1 flex-col">
          <PanelHeader name={name}>
            {isExpanded ? (
              <IconButton
                size="sm"
                label="Collapse assistant"
                title="Collapse"
                icon={<Minimize2 />}
                onClick={collapse}
              />
            ) : (
              <>
                {chat.messages.length > 0 && !showsHistory && (
                  <IconButton
                    size="sm"
                    label="Start a new chat"
                    title="New chat"
                    icon={<SquarePen />}
                    onClick={startNewChat}
                  />
                )}
                <IconButton
                  size="sm"
                  label={showsHistory ? 'Back to chat' : 'Past chats'}
                  title="Past chats"
                  icon={<History />}
                  className={cn(showsHistory && 'bg-brand-50 text-brand-700')}
                  onClick={() => setShowsHistory(!showsHistory)}
                />
                <IconButton
                  size="sm"
                  label="Expand assistant"
                  title="Expand"
                  icon={<Maximize2 />}
                  className="max-sm:hidden"
                  onClick={() => setExpanded(true)}
                />
              </>
            )}
            <IconButton
              size="sm"
              label="Minimize assistant"
              title="Minimize — keep this conversation"
              icon={<Minus />}
              onClick={() => setIsMinimised(true)}
            />
            <IconButton
              size="sm"
              label="Close assistant"
              title="Close — end this conversation"
              icon={<X />}
              onClick={close}
            />
          </PanelHeader>
          {showsHistory ? (
            history(() => setShowsHistory(false))
          ) : (
            <>
              <ChatMessages
                assistantName={name}
                messages={chat.messages}
                progress={chat.isLoading && <AssistantProgress phases={phases} activeIndex={phase} />}
                roomy={isExpanded}
                onAsk={ask}
              />
              <QuestionInput
                ref={input}
                assistantName={name}
                value={text}
                isPending={chat.isLoading}
                onValueChange={setText}
                onSend={ask}
              />
            </>
          )}
        </div>
      </section>
    </>
  )
}
