import { useState } from 'react';
import { Button, Heading } from '../../../kit/kit.ts';
import type { CanvasTokenTools } from '../../token-edits/token-tools.ts';
import { EditFailureNote } from './edit-failure.tsx';
import { useEdit } from './use-edit.ts';

const MAX_SHOWN = 6;

interface CanvasChangesProps {
  tools: CanvasTokenTools;
  onUndone: () => void;
}

/** The changes to stylesheets that can be taken back. */
export function CanvasChanges({ tools, onUndone }: CanvasChangesProps) {
  const { isBusy, failure, run } = useEdit();
  const [undoing, setUndoing] = useState<string | null>(null);
  const edits = tools.edits.filter(({ undone }) => !undone).slice(0, MAX_SHOWN);
  if (edits.length === 0) return null;
  const undo = (id: string) => {
    setUndoing(id);
    void run(() => tools.undo(id), onUndone);
  };
  return (
    <section className="canvas-panel__card" aria-label="Changes made here">
      <Heading level="h3" size="subsection" className="canvas-panel__heading">
        Changed here
      </Heading>
      <ul className="canvas-changes__list">
        {edits.map(({ id, label }) => (
          <li key={id} className="canvas-changes__edit">
            <span>{inWholeWords(label)}</span>
            <Button
              variant="secondary"
              size="small"
              loading={isBusy && undoing === id}
              disabled={isBusy}
              // The next one comes to lie under the second click of a double one.
              onClick={({ detail }) => detail < 2 && undo(id)}
            >
              Undo
            </Button>
          </li>
        ))}
      </ul>
      <EditFailureNote failure={failure} />
    </section>
  );
}

/** The lines would otherwise break after the dashes of a custom property. */
const inWholeWords = (label: string) =>
  label.split(' ').flatMap((word, place) => [
    ' ',
    // biome-ignore lint/suspicious/noArrayIndexKey: a label never changes.
    <span key={place} className="canvas-changes__word">
      {word}
    </span>,
  ]);
