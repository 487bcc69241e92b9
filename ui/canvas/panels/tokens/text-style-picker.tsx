/*
 * Offers to switch all the type tokens of an element at once, and to take such a switch back.
 * detectTextStyle works out the current style and its alternatives from the declarations; without
 * a style nothing is drawn. Choosing and undoing go through the same useEdit, so they share one
 * busy state and one failure note.
 */
import { useId, useMemo } from 'react';
import type { CanvasInspectedDeclaration } from '../../../../common/canvas/protocol.ts';
import { Button, Label, Select } from '../../../kit/kit.ts';
import { detectTextStyle } from '../../token-edits/text-styles.ts';
import { type CanvasTokenTools, placeOf } from '../../token-edits/token-tools.ts';
import { Busy } from '../busy.tsx';
import { EditFailureNote } from './edit-failure.tsx';
import { useEdit } from './use-edit.ts';

interface TextStylePickerProps {
  declarations: CanvasInspectedDeclaration[];
  tools: CanvasTokenTools;
  onChanged: () => void;
}

/** Moves the element from one group of type tokens to another as a whole. */
export function TextStylePicker({ declarations, tools, onChanged }: TextStylePickerProps) {
  const { tokens } = tools;
  const style = useMemo(() => detectTextStyle(declarations, tokens), [declarations, tokens]);
  const { isBusy, failure, run } = useEdit();
  const id = useId();
  // Has to stay below the hooks, which must run in the same order on every render.
  if (!style) return null;
  // More than one place tells a change of style from the swap of a single row. All its places must
  // be among the declarations shown: an edit of two places, only one of which is on this element,
  // gets no undo here.
  const edit = tools.edits.find(
    ({ undone, places }) =>
      !undone && places.length > 1 && places.every((place) => declarations.some((one) => placeOf(one) === place)),
  );
  // A name that is not among the choices changes nothing.
  const pick = (name: string) => {
    const choice = style.choices.find((one) => one.name === name);
    if (choice) void run(() => tools.applyTextStyle(style.label, choice), onChanged);
  };
  return (
    <div className="text-style">
      <Label size="small" htmlFor={id}>
        Text style
      </Label>
      <Select
        id={id}
        size="compact"
        value={style.current}
        disabled={isBusy}
        onChange={({ target }) => pick(target.value)}
      >
        <option value={style.current}>{style.label}</option>
        {style.choices.map(({ name, label }) => (
          <option key={name} value={name}>
            {label}
          </option>
        ))}
      </Select>
      {edit && !isBusy && (
        <Button
          variant="secondary"
          size="small"
          className="text-style__undo"
          title={edit.label}
          onClick={() => run(() => tools.undo(edit.id), onChanged)}
        >
          Undo
        </Button>
      )}
      {isBusy && <Busy label="Changing the text style…" />}
      <EditFailureNote failure={failure} />
    </div>
  );
}
