/*
 * Draws the search field of the library and lets "/" lead into it. The text lives with the caller:
 * typing, Escape and the clear button only report a new one through `onTextChange`, and the other
 * keys become callbacks. The caller's `field` ref is what both the clear button and the shortcut
 * use to move the focus. Inside the studio the hide button and the shortcut are both left out.
 */
import { PanelLeftClose, Search, X } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent } from 'react';
import { Button, Icon, TextInput } from '../../kit/kit.ts';
import { shouldIgnoreShortcut } from '../../studio/shortcuts.ts';
import { useStudio } from '../../studio/studio-context.ts';

interface LibrarySearchProps {
  field: RefObject<HTMLInputElement | null>;
  text: string;
  onTextChange: (text: string) => void;
  /** Moves the focus into the tree. */
  onLeave: () => void;
  /** Opens what was found first. */
  onEnter: () => void;
  onHide: () => void;
}

export function LibrarySearch({ field, text, onTextChange, onLeave, onEnter, onHide }: LibrarySearchProps) {
  const isInStudio = useStudio() !== null;
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // While an input method composes a character, Enter and the arrows belong to it and must not
    // open or leave anything.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') {
      // Escape works in two steps: with "but" in the field it empties it, and pressed again it
      // goes to the tree.
      if (text) onTextChange('');
      else onLeave();
    } else if (event.key === 'ArrowDown') onLeave();
    else if (event.key === 'Enter') onEnter();
    else return;
    // Reached only by the keys handled above. The others have returned, so typing still works.
    event.preventDefault();
  };
  return (
    <div className="library-sidebar__search">
      <Icon icon={Search} size="small" className="library-sidebar__search-icon" />
      <TextInput
        ref={field}
        type="search"
        size="small"
        className="library-sidebar__search-field"
        placeholder="Find components"
        aria-label="Find components and stories"
        autoComplete="off"
        spellCheck={false}
        value={text}
        onChange={(event) => onTextChange(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {text ? (
        <Button
          className="library-sidebar__clear"
          variant="ghost"
          size="small"
          leadingIcon={<Icon icon={X} />}
          aria-label="Clear search"
          onClick={() => {
            onTextChange('');
            // The button vanishes with the text, and the focus would be lost with it.
            field.current?.focus();
          }}
        />
      ) : (
        <kbd className="library-sidebar__key">/</kbd>
      )}
      {!isInStudio && (
        <Button
          className="library-sidebar__hide"
          variant="ghost"
          size="small"
          leadingIcon={<Icon icon={PanelLeftClose} />}
          aria-label="Hide the library"
          title="Hide the library"
          onClick={onHide}
        />
      )}
    </div>
  );
}
LibrarySearch.displayName = 'LibrarySearch';

/** "/" leads into the search. The studio has a shortcut of its own for it. */
export function useSearchShortcut(field: RefObject<HTMLInputElement | null>, unfold: () => void) {
  const isInStudio = useStudio() !== null;
  // Calls the latest `unfold` without making it a dependency, so a new function on each render
  // doesn't bind the listener anew.
  const onSlash = useEffectEvent(unfold);
  useEffect(() => {
    if (isInStudio) return;
    let frame = 0;
    const onKeyDown = (event: globalThis.KeyboardEvent) => {
      if (event.key !== '/' || shouldIgnoreShortcut(event)) return;
      event.preventDefault();
      onSlash();
      // A field in a hidden panel can't take the focus, so this waits a frame for what `unfold`
      // changes.
      frame = requestAnimationFrame(() => field.current?.focus());
    };
    window.addEventListener('keydown', onKeyDown);
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      // Keeps a pending frame from moving the focus after the unmount. Before any "/" it is 0,
      // which cancels nothing.
      cancelAnimationFrame(frame);
    };
  }, [isInStudio, field]);
}
