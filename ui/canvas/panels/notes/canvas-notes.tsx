/*
 * Lists the notes pinned on elements, lets each be written, shown on the canvas or deleted, and
 * sends them to the agent in one request. The notes live in the bridge's state, so typing,
 * activating and sending all go through the bridge and come back as new props. The active note is
 * shared with the canvas: focus in a note makes it active, and a note made active elsewhere is
 * scrolled to here. Notes are marked as sent when the work starts, and taken back if the change
 * doesn't come about.
 */
import './canvas-notes.css';
import { MapPin, Send, Trash2 } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { CanvasStoryEntry } from '../../../../common/canvas/protocol.ts';
import { counted } from '../../../../common/text/counted.ts';
import { changeInHand, makeChange } from '../../../agent/request-change.ts';
import { useAgentRunning } from '../../../agent/run.ts';
import { requestWork } from '../../../branches/work-gate.ts';
import { Badge, Button, Icon, TextArea } from '../../../kit/kit.ts';
import { useStore } from '../../../store/store.ts';
import { IconButton } from '../../controls/icon-button.tsx';
import type { CanvasBridge } from '../../frame/canvas-bridge.ts';
import { type CanvasNote, readyNotes } from '../../frame/notes.ts';
import { pinnedNotesPrompt } from '../../requests/note-requests.ts';

interface CanvasNotesProps {
  bridge: CanvasBridge;
  componentStories: CanvasStoryEntry[];
  /** The note that is open beside its element, and so not listed. */
  quickFixId: string | null;
}

/** What the designer has said about single elements, to go to the agent together. */
export function CanvasNotes({ bridge, componentStories, quickFixId }: CanvasNotesProps) {
  const notes = useStore(bridge.state, (now) => now.annotations);
  const activeId = useStore(bridge.state, (now) => now.activeAnnotationId);
  const isPinning = useStore(bridge.state, (now) => now.pointerMode === 'annotate');
  // The note left out here still counts for the numbers, which come from the place in `notes`. If
  // the first of three is open beside its element, the list shows 2 and 3.
  const listed = notes.filter(({ id }) => id !== quickFixId);
  return (
    <div className="canvas-panel__content">
      <div className="canvas-panel__actions">
        <Button
          variant={isPinning ? 'primary' : 'secondary'}
          size="small"
          leadingIcon={<Icon icon={MapPin} />}
          onClick={() => bridge.togglePointerMode('annotate')}
        >
          {isPinning ? 'Click what should change…' : 'Pin a note'}
        </Button>
        {listed.length > 0 && (
          <Button variant="ghost" size="small" onClick={bridge.clearAnnotations}>
            Clear all
          </Button>
        )}
      </div>
      {listed.length === 0 && (
        <p className="canvas-panel__hint">
          Pin a note on any part of the component and say what should change — “more space here”, “this should be the
          brand colour”. Send them to the agent together; each one tells it exactly which element you meant.
        </p>
      )}
      {listed.map((note) => (
        <Note
          key={note.id}
          bridge={bridge}
          note={note}
          number={notes.indexOf(note) + 1}
          isActive={note.id === activeId}
          isElsewhere={!componentStories.some(({ id }) => id === note.storyId)}
        />
      ))}
      {listed.length > 0 && <SendNotes bridge={bridge} notes={listed} />}
    </div>
  );
}

interface NoteProps {
  bridge: CanvasBridge;
  note: CanvasNote;
  /** The same as on its marker in the canvas. */
  number: number;
  isActive: boolean;
  /** In a component that isn't open. */
  isElsewhere: boolean;
}

function Note({ bridge, note, number, isActive, isElsewhere }: NoteProps) {
  const { id, text, sentAt, storyId } = note;
  const block = useRef<HTMLElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  // Blank means nothing but white space, the same test that the foot uses to count empty notes.
  const isBlank = text.trim() === '';
  useEffect(() => {
    // Focus inside the note has already made it active, so there is nothing to bring forward.
    // Without this check, pressing a button in a blank note would throw the focus into its text
    // field.
    if (!isActive || block.current?.contains(document.activeElement)) return;
    block.current?.scrollIntoView({ block: 'nearest' });
    // Only an empty note takes the focus, as it waits for words. One that has text is just
    // scrolled into view, and the focus stays where the designer is working.
    if (field.current?.value.trim() === '') field.current.focus();
  }, [isActive]);
  const show = () => {
    // A story of another component has to be opened, whereas one of this component only needs
    // selecting. Either way the note becomes active after that.
    if (isElsewhere) bridge.openStory(storyId);
    else bridge.selectStory(storyId);
    bridge.setActiveAnnotationId(id);
  };
  return (
    <article
      ref={block}
      className={`canvas-note ${isActive ? 'canvas-note--active' : ''}`.trim()}
      onFocus={() => bridge.setActiveAnnotationId(id)}
    >
      <div className="canvas-note__head">
        <span className="canvas-note__number">{number}</span>
        <button type="button" className="canvas-note__place" title="Show this element" onClick={show}>
          <code>{note.label}</code>
          <span className="canvas-note__story">{note.storyName}</span>
        </button>
        {sentAt !== null ? (
          <Badge size="xx-small" variant="success">
            sent
          </Badge>
        ) : (
          isBlank && <Badge size="xx-small">draft</Badge>
        )}
        <IconButton icon={Trash2} label={`Delete note ${number}`} onClick={() => bridge.removeAnnotation(id)} />
      </div>
      <TextArea
        ref={field}
        size="small"
        autoGrow
        rows={1}
        value={text}
        placeholder="What should change here?"
        aria-label={`Note ${number}`}
        disabled={sentAt !== null}
        onChange={({ target }) => bridge.updateAnnotation(id, target.value)}
      />
    </article>
  );
}

function SendNotes({ bridge, notes }: { bridge: CanvasBridge; notes: CanvasNote[] }) {
  const isAgentRunning = useAgentRunning();
  // These are the notes that the button counts and marks. `notes` still holds the blank and the
  // sent ones.
  const ready = readyNotes(notes);
  // A sent note is never counted as empty, so the foot speaks only of notes that can still be
  // written.
  const blank = notes.filter(({ text, sentAt }) => sentAt === null && text.trim() === '').length;
  // The reason serves as tooltip only while the button is disabled. When both reasons hold, with
  // nothing written and the agent at work, the missing text is named.
  const reason = ready.length === 0 ? 'Write what should change first' : 'The agent is already working';
  const send = () => {
    // The ids are fixed at the press, so marking and taking back concern the same notes, even if
    // others are written or added while the agent starts.
    const ids = ready.map(({ id }) => id);
    // Trimmed texts such as "wider" and "redder" become "wider; redder", which names the change
    // both to the gate and to the agent's run.
    const words = ready.map(({ text }) => text.trim()).join('; ');
    // The designer may be asked something first, and leave it at that.
    requestWork(changeInHand(words), async () => {
      // Marking comes before the wait, so the fields are locked and the notes no longer count as
      // ready while the agent starts. If `makeChange` ends with a falsy result, the same ids are
      // taken back and can be edited and sent again.
      bridge.markAnnotationsSent(ids);
      if (!(await makeChange(pinnedNotesPrompt(notes), { words }))) bridge.takeBackAnnotations(ids);
    });
  };
  return (
    <div className="canvas-panel__foot">
      <p className="canvas-notes__ready">
        {`${counted(ready.length, 'note')} ready to send${blank > 0 ? ` · ${blank} still empty` : ''}. Each note goes with its element, its story and that story’s file.`}
      </p>
      <Button
        size="small"
        leadingIcon={<Icon icon={Send} />}
        disabled={ready.length === 0 || isAgentRunning}
        title={ready.length === 0 || isAgentRunning ? reason : undefined}
        onClick={send}
      >
        {`Send ${counted(ready.length, 'note')} to the agent`}
      </Button>
    </div>
  );
}
