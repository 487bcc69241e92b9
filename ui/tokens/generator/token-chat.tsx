/*
 * Shows the conversation with the token agent and takes the next request for a change. Messages,
 * events and errors are read from the agent's state through `useStore`; what is typed goes the
 * other way, through `agent.refine`. The draft is not held here but handed in as `change`, because
 * this view is unmounted while a run has the panel, and the draft has to be there again
 * afterwards. The list of lines stands on its own so that the view of a running agent can show it
 * too.
 */
import './token-chat.css';
import { ImagePlus, SendHorizontal } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { ErrorNotice } from '../../agent/error-notice.tsx';
import { SentMessage } from '../../agent/said-text.tsx';
import { attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import { ImageAttachments } from '../../inspiration/image-attachments.tsx';
import { ImageInput } from '../../inspiration/image-input.tsx';
import type { ImageAttachmentsState } from '../../inspiration/use-image-attachments.ts';
import { Button, Icon, TextArea } from '../../kit/kit.ts';
import { Markdown } from '../../markdown/markdown.tsx';
import { useStore } from '../../store/store.ts';
import { AgentLog } from './agent-log.tsx';
import type { TokenAgent } from './token-agent.ts';

/** What shall change next, as far as it is written. It outlives the run that it asks for. */
export interface ChangeDraft {
  /**
   * As typed, spaces included; the composer trims a copy for sending.
   */
  text: string;
  setText: (text: string) => void;
  attachments: ImageAttachmentsState;
}

interface TokenChatProps {
  agent: TokenAgent;
  change: ChangeDraft;
  onDone: () => void;
}

/** Once there are tokens: what was said, and what to change next. */
export function TokenChat({ agent, change, onDone }: TokenChatProps) {
  const error = useStore(agent.state, (now) => now.error);
  return (
    <div className="token-inspiration">
      <ChatLines agent={agent} />
      <AgentLog events={useStore(agent.state, (now) => now.events)} />
      {error && <ErrorNotice raw={error} />}
      <Composer agent={agent} change={change} onDone={onDone} />
    </div>
  );
}

/**
 * Draws nothing until there is a message. The classes of a line follow its role, so `user` gives
 * `token-chat__line--user`, and a new role needs a style of its own.
 */
export function ChatLines({ agent, className = '' }: { agent: TokenAgent; className?: string }) {
  const messages = useStore(agent.state, (now) => now.messages);
  // Stays null as long as the list is empty and nothing is drawn, hence the optional call in the
  // effect.
  const scroller = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new line comes into sight
  useLayoutEffect(() => {
    // It counts from its end.
    scroller.current?.scrollTo({ top: 0 });
  }, [messages]);
  // Has to stand below the hooks: the list can go from empty to filled while mounted, and React
  // needs the same hooks in each drawing.
  if (messages.length === 0) return null;
  return (
    <div ref={scroller} className={`token-chat__scroller ${className}`.trim()}>
      <ol className="token-chat__lines">
        {messages.map(({ role, text }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list only grows at its end
          <li key={index} className={`token-chat__line token-chat__line--${role}`}>
            {role === 'user' ? <SentMessage text={text} /> : <Markdown text={text} wordsOnly />}
          </li>
        ))}
      </ol>
    </div>
  );
}

function Composer({ agent, change, onDone }: TokenChatProps) {
  const { text: draft, setText: setDraft } = change;
  // What remains in `attachments` are the handlers for pasting, dropping, choosing and removing
  // images.
  const { images, clearImages, ...attachments } = change.attachments;
  const input = useRef<HTMLInputElement>(null);
  const text = draft.trim();
  // An image is enough: two spaces and one image give an empty `text`, yet can be sent.
  const isEmpty = !text && images.length === 0;
  const send = (event: FormEvent | KeyboardEvent) => {
    // Comes before the check for emptiness, so that Enter in an empty field adds no blank line
    // either.
    event.preventDefault();
    // The disabled button doesn't cover this case, as Enter in the text area calls `send`
    // directly.
    if (isEmpty) return;
    // What is stopped, or fails, stands here again, ready to be sent.
    void agent.refine(text, attachmentsToImageBlocks(images)).then(({ how }) => {
      // By now this composer may be unmounted. The setters still work, since the state they change
      // belongs to the parent.
      if (how !== 'finished') return;
      setDraft('');
      clearImages();
    });
  };
  return (
    <form
      className="token-chat__composer"
      onSubmit={send}
      onPaste={attachments.handlePaste}
      onDrop={attachments.handleDrop}
      onDragOver={attachments.handleDragOver}
      onDragLeave={attachments.handleDragLeave}
    >
      <ImageAttachments images={images} onRemove={attachments.removeImage} />
      <ImageInput ref={input} onChange={attachments.handleFileInput} />
      <TextArea
        rows={1}
        autoGrow
        aria-label="What to change"
        placeholder="Refine tokens... e.g. 'make it warmer' or 'more contrast'"
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
        onKeyDown={(event) => {
          // Enter also ends a word that an input method is composing.
          if (event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing) send(event);
        }}
      />
      <div className="token-inspiration__actions">
        <Button
          variant="tertiary"
          size="small"
          title="Attach image"
          aria-label="Attach image"
          leadingIcon={<Icon icon={ImagePlus} size="small" />}
          onClick={() => input.current?.click()}
        />
        <span className="token-chat__space" />
        <Button variant="tertiary" size="small" onClick={onDone}>
          Done
        </Button>
        <Button type="submit" size="small" disabled={isEmpty} leadingIcon={<Icon icon={SendHorizontal} size="small" />}>
          Send
        </Button>
      </div>
    </form>
  );
}
