/*
 * Shows a small dialog beside a pinned element, in which the user writes what should change there.
 * The text lives in the note: typing goes out through onChange and comes back as note.text. From
 * there the user fixes it now, keeps it for later or discards it, and the parent carries out each
 * of these. A running agent blocks just the fix.
 */
import './quick-fix.css';
import { Sparkle, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { useAgentRunning } from '../../agent/run.ts';
import { Button, Icon, TextArea } from '../../kit/kit.ts';
import { IconButton } from '../controls/icon-button.tsx';
import type { CanvasNote } from '../frame/notes.ts';
import { type PopoverSurroundings, usePopoverPosition } from './popover-place.ts';

interface CanvasQuickFixProps extends PopoverSurroundings {
  note: CanvasNote;
  onChange: (text: string) => void;
  onFixNow: () => void;
  onKeep: () => void;
  onDiscard: () => void;
}

/** Beside the element that was just pinned: what should change there. */
export function CanvasQuickFix({ note, onChange, onFixNow, onKeep, onDiscard, ...around }: CanvasQuickFixProps) {
  const isAgentRunning = useAgentRunning();
  const popover = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const style = usePopoverPosition(note.anchor, around, popover);
  // The popover is hidden until its place is known. A hidden field can't take the focus, so the
  // effect waits for this to turn true.
  const isPlaced = style.visibility !== 'hidden';
  useEffect(() => {
    if (isPlaced) field.current?.focus();
  }, [isPlaced]);

  const hasText = note.text.trim() !== '';
  const isReady = hasText && !isAgentRunning;
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes a character, Escape belongs to it and must not discard the
    // note.
    if (event.nativeEvent.isComposing || event.key !== 'Escape') return;
    // It is spent: the tool stays in hand for the next element.
    event.preventDefault();
    event.stopPropagation();
    onDiscard();
  };
  const fixOnEnter = (event: KeyboardEvent) => {
    // Shift+Enter is left to the field for a new line, and Enter during composition merely
    // confirms the characters.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    // Enter is swallowed even when no fix is possible, so it adds no line break.
    if (isReady) onFixNow();
  };
  return (
    <div
      ref={popover}
      role="dialog"
      aria-label={`Quick fix for ${note.label}`}
      className="quick-fix"
      style={style}
      onKeyDown={onKeyDown}
    >
      <div className="quick-fix__head">
        <Icon icon={Sparkle} size="small" className="quick-fix__mark" />
        <code className="quick-fix__element" title={note.label}>
          {note.label}
        </code>
        <IconButton icon={X} label="Discard" title="Discard (Esc)" onClick={onDiscard} />
      </div>
      <TextArea
        ref={field}
        size="small"
        autoGrow
        rows={2}
        placeholder="What should change? Enter fixes it now"
        aria-label="What should change"
        value={note.text}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={fixOnEnter}
      />
      <div className="quick-fix__actions">
        <Button
          variant="tertiary"
          size="small"
          title="Keep this as a note and send it later with the others"
          onClick={onKeep}
        >
          Add to notes
        </Button>
        <Button size="small" disabled={!isReady} title={titleOfFix(hasText, isAgentRunning)} onClick={onFixNow}>
          Fix now
        </Button>
      </div>
    </div>
  );
}
CanvasQuickFix.displayName = 'CanvasQuickFix';

function titleOfFix(hasText: boolean, isAgentRunning: boolean): string {
  // Comes first because a running agent blocks the fix with or without text.
  if (isAgentRunning) return 'The agent is already working — add it to your notes for now';
  return hasText ? 'Send this to the agent now (Enter)' : 'Say what should change first';
}
