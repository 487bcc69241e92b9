/*
 * Edits a list of rows with two texts each, without keeping the rows itself. Typing and adding
 * build a new array for `onChange`, while removing passes only a place to `onRemove`. The rows
 * have no ids, so `useRowKeys` supplies keys that must stay in step with them.
 */
import { Plus, Trash2 } from 'lucide-react';
import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { Button, Icon, TextInput, useRowKeys } from '../../kit/kit.ts';
import { GrowingText } from './growing-text.tsx';

export interface PairListProps<Name extends string, Text extends string> {
  /** "principle" or "decision": the list's rows are named after it. */
  name: Name;
  /**
   * The property that holds the longer text; with `name` it indexes both rows and placeholders.
   */
  text: Text;
  rows: Record<Name | Text, string>[] | undefined;
  /**
   * The part before " — " also names the field: "Principle — e.g. Dense over airy" gives
   * "Principle 1" in the first row.
   */
  placeholders: Record<Name | Text, string>;
  onChange: (rows: Record<Name | Text, string>[]) => void;
  onRemove: (place: number) => void;
}

/** Short names, each with a text that makes it actionable. */
export function PairList<Name extends string, Text extends string>(props: PairListProps<Name, Text>) {
  const { name, text, rows = [], placeholders, onChange, onRemove } = props;
  const list = useRef<HTMLUListElement>(null);
  const { keys, dropKey } = useRowKeys(rows.length);
  // Copies the array and the edited row only; the other rows stay the same objects, and the old
  // draft is not changed.
  const write = (place: number, key: Name | Text, value: string) =>
    onChange(rows.map((row, index) => (index === place ? { ...row, [key]: value } : row)));
  const add = () => {
    // `flushSync` puts the new row into the page before the next line looks for it. Without it,
    // the last row found could still be the old one.
    flushSync(() => onChange([...rows, { [name]: '', [text]: '' } as Record<Name | Text, string>]));
    list.current?.querySelector<HTMLInputElement>('li:last-child input')?.focus();
  };
  const remove = (place: number) => {
    // The key goes first, while `place` still means the same row in keys and rows. A row keyed by
    // its index would instead pass its DOM state on to its successor.
    dropKey(place);
    onRemove(place);
  };
  return (
    <>
      <ul ref={list} className="guidance-page__pairs">
        {rows.map((row, place) => (
          <li key={keys[place]} className="guidance-page__pair">
            <TextInput
              size="small"
              aria-label={`${placeholders[name].split(' — ')[0]} ${place + 1}`}
              placeholder={placeholders[name]}
              value={row[name]}
              onChange={(event) => write(place, name, event.currentTarget.value)}
            />
            <GrowingText
              aria-label={`${placeholders[text].split(' — ')[0]} ${place + 1}`}
              placeholder={placeholders[text]}
              value={row[text]}
              onText={(value) => write(place, text, value)}
            />
            {/* Last for the keyboard, which goes on from the name to the text. */}
            <Button
              variant="ghost"
              size="small"
              aria-label={`Remove ${name}`}
              title={`Remove ${name}`}
              leadingIcon={<Icon icon={Trash2} size="small" />}
              onClick={() => remove(place)}
            />
          </li>
        ))}
      </ul>
      <Button
        className="guidance-page__add"
        variant="secondary"
        size="small"
        leadingIcon={<Icon icon={Plus} size="small" />}
        onClick={add}
      >
        {`Add ${name}`}
      </Button>
    </>
  );
}
