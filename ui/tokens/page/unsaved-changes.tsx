/*
 * Lists the unsaved token edits and, if the fonts have changed, one entry for them, each with a
 * button that drops it. The list is derived from the editor's state at each drawing, so an entry
 * goes when the state lets go of its edit. Since the pressed button goes with it, an effect then
 * hands the focus to a neighbour.
 */
import './unsaved-changes.css';
import { Undo2 } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import type { TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import { shownPath } from '../../../common/tokens/token-tree.ts';
import { Button, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { FONTS } from '../state/edit-history.ts';
import type { PendingTokenEdit } from '../state/pending-edits.ts';
import type { TokenEditor } from '../state/token-editor.ts';

interface Change {
  /**
   * The edit's key in the editor's map, or FONTS. `dropChange` finds the change by it, so it must
   * be passed on as it is.
   */
  key: string;
  name: string;
  place: string;
  outcome: string;
}

/** What a save would write, in every layer and mode, each with the way back. */
export function UnsavedChanges({ editor }: { editor: TokenEditor }) {
  const edits = useStore(editor.state, (now) => now.edits);
  const fontsChanged = useStore(editor.state, (now) => now.fontsChanged);
  const layout = useStore(editor.state, (now) => now.layout);
  const changes: Change[] = [...edits].map(([key, edit]) => ({
    key,
    name: shownPath(edit.path),
    place: placeOf(edit, layout),
    outcome: outcomeOf(edit),
  }));
  if (fontsChanged) changes.push({ key: FONTS, name: 'Fonts', place: '', outcome: '' });

  const list = useRef<HTMLUListElement>(null);
  // Index of the entry being undone, or -1 when no focus has to be moved.
  const undone = useRef(-1);
  // Has no dependency list, so it runs after each drawing and leaves at once unless an undo is
  // waiting.
  useLayoutEffect(() => {
    if (undone.current === -1) return;
    // The button that was pressed is gone with its change.
    const buttons = [...(list.current?.querySelectorAll('button') ?? [])];
    // With three entries, undoing index 1 focuses the former third, which has moved up to 1.
    // Undoing index 2 finds nothing there and falls back to the last one left; an empty list
    // focuses nothing.
    (buttons[undone.current] ?? buttons.at(-1))?.focus();
    undone.current = -1;
  });

  return (
    <ul ref={list} className="unsaved-changes" aria-label="Unsaved changes">
      {changes.map(({ key, name, place, outcome }, index) => (
        <li key={key} className="unsaved-changes__change">
          <span className="unsaved-changes__name">{name}</span>
          <span className="unsaved-changes__place">{place}</span>
          <span title={outcome}>{outcome}</span>
          <Button
            variant="ghost"
            size="small"
            aria-label={`Undo the change of ${name}`}
            leadingIcon={<Icon icon={Undo2} size="small" />}
            onClick={() => {
              // Noted before the change is dropped, so that the index is there when the shorter
              // list is drawn.
              undone.current = index;
              void editor.dropChange(key);
            }}
          >
            Undo
          </Button>
        </li>
      ))}
    </ul>
  );
}

/**
 * Gives “Semantic · dark” for a mode and “Semantic” without one; a layer that the layout doesn't
 * list appears by its id.
 */
function placeOf({ layer, mode }: PendingTokenEdit, { layers }: TokenLayoutSummary): string {
  const label = layers.find(({ id }) => id === layer)?.label ?? layer;
  return mode ? `${label} · ${mode}` : label;
}

/**
 * Deleting within a mode removes only the overlay's value, so the token inherits again; without a
 * mode the token itself goes.
 */
function outcomeOf({ kind, mode, token }: PendingTokenEdit): string {
  if (kind !== 'delete') return valueText(token.$value);
  return mode ? 'Inherited again' : 'Deleted';
}
