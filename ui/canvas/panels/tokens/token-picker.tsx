/*
 * Lets the designer search a list of tokens and pick one by mouse or keyboard. The owner supplies
 * the items and does the saving; this component keeps only the query and reports an id or a
 * cancel. While saving is true it stays open but ignores picks and cancels, so that a second edit
 * can't start on top of the first.
 */
import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { shownPath } from '../../../../common/tokens/token-tree.ts';
import { Badge, Button, TextInput, useFocusReturn } from '../../../kit/kit.ts';
import { Busy } from '../busy.tsx';
import { Swatch } from './swatch.tsx';

export interface TokenPickerItem {
  /**
   * Handed back through onPick, and the key of the option, so it must be unique in the list.
   */
  id: string;
  path: string;
  value: string;
  /** What the value comes to where it refers to other tokens. */
  resolved: string;
  /** It is the very color that it would replace. */
  isSame?: boolean;
}

interface TokenPickerProps {
  intro: ReactNode;
  items: TokenPickerItem[];
  saving: boolean;
  /** Has the focus again afterwards. */
  opener: RefObject<HTMLElement | null>;
  onCancel: () => void;
  onPick: (id: string) => void;
}

/**
 * Cut after the search, so tokens beyond the first 100 can still be found by typing.
 */
const MAX_LISTED = 100;

export function TokenPicker({ intro, items, saving, opener, onCancel, onPick }: TokenPickerProps) {
  const [query, setQuery] = useState('');
  const picker = useRef<HTMLDivElement>(null);
  useFocusReturn(picker, opener);
  useEffect(() => {
    picker.current?.scrollIntoView({ block: 'nearest' });
  }, []);

  // An empty needle is part of every string, so the untouched field lists everything up to the
  // limit.
  const needle = query.trim().toLowerCase();
  // The line breaks between the three texts keep a match from running from the end of one into the
  // start of the next.
  const listed = items
    .filter(({ path, value, resolved }) => `${path}\n${value}\n${resolved}`.toLowerCase().includes(needle))
    .slice(0, MAX_LISTED);

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Escape' && !saving) {
      event.preventDefault();
      onCancel();
    }
    const [found] = listed;
    // Only for the search field, since an option is a button and turns Enter into a click by
    // itself. While an input method is composing, Enter confirms the typed characters and must not
    // pick.
    if (event.key === 'Enter' && event.target instanceof HTMLInputElement && !event.nativeEvent.isComposing) {
      event.preventDefault();
      // Without a query the first token is merely the first in the list, so Enter leaves it alone.
      if (found && needle !== '' && !saving) onPick(found.id);
    }
    // Undefined for any other key, which then keeps what it normally does.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, [role="option"]')];
    // The field is stop 0 and the options follow, without wrapping round: up from the field asks
    // for -1 and finds nothing. From the Cancel button indexOf gives -1, so down leads to 0, the
    // field.
    stops[stops.indexOf(event.target as HTMLElement) + step]?.focus();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its field and its options hand their keys on.
    <div ref={picker} className="canvas-token-picker" onKeyDown={onKeyDown}>
      <p className="canvas-panel__hint">{intro}</p>
      {items.length === 0 && <p className="canvas-panel__hint">No other tokens of this kind to use here.</p>}
      <div className="canvas-token-picker__search">
        <TextInput
          size="small"
          type="search"
          autoFocus
          placeholder={`Search ${items.length} tokens…`}
          aria-label="Search tokens"
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
        <Button variant="ghost" size="small" disabled={saving} onClick={onCancel}>
          Cancel
        </Button>
      </div>
      {saving && <Busy label="Saving and rebuilding…" />}
      {items.length > 0 && (
        <div className="canvas-token-picker__list" role="listbox" aria-label="Tokens">
          {listed.map(({ id, path, value, resolved, isSame }, place) => (
            <button
              key={id}
              type="button"
              role="option"
              className="canvas-token-picker__token"
              aria-selected={false}
              // Disabled in earnest, it would lose the focus.
              aria-disabled={saving}
              tabIndex={place === 0 ? 0 : -1}
              title={`${shownPath(path)}: ${value}`}
              onClick={() => !saving && onPick(id)}
            >
              <Swatch value={resolved} />
              <code>{shownPath(path)}</code>
              {isSame && (
                <Badge size="xx-small" variant="success">
                  Same colour
                </Badge>
              )}
              {/* Who replaces 16px looks for 16px, whatever stands behind the token. */}
              <span className="canvas-token-value">{resolved}</span>
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
