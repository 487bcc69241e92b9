/*
 * Shows the chosen component on a trigger that opens a floating panel with a search and a list of
 * matching entries. Selection, open state and query each go through useControlled, so the caller
 * may own any of them or leave them here. Typing narrows the list on the next render; choosing an
 * entry reports it, closes the panel and hands the focus back to the trigger. Escape, a press
 * outside and focus moving elsewhere close it too, with the root element around trigger and panel
 * as the boundary.
 */
import './component-selector.css';
import { ChevronDown, Search } from 'lucide-react';
import { type ComponentProps, useId, useRef, useState } from 'react';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { useDismissal, useInWindow } from '../foundation/dropdown.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Icon } from '../icon/icon.tsx';
import { TextInput } from '../text-input/text-input.tsx';
import { ComponentSelectorItem } from './component-selector-item.tsx';

export interface SelectableComponent {
  id: string;
  name: string;
}

export interface ComponentSelectorProps<Component extends SelectableComponent>
  extends Omit<ComponentProps<'div'>, 'defaultValue' | 'children'> {
  components: readonly Component[];
  /** The id of the selected component. */
  value?: string;
  defaultValue?: string;
  /**
   * Also called when the entry chosen is already the selected one, since nothing compares the two.
   */
  onValueChange?: (id: string, component: Component) => void;
  /** Gives every entry a button to remove it. */
  onRemove?: (component: Component) => void;
  /**
   * While given, a click on the trigger only calls onOpenChange; the panel moves when the owner
   * passes a new value.
   */
  open?: boolean;
  defaultOpen?: boolean;
  onOpenChange?: (open: boolean) => void;
  query?: string;
  defaultQuery?: string;
  onQueryChange?: (query: string) => void;
  /** On, unless told otherwise. */
  inverted?: boolean;
  size?: 'sm' | 'md' | 'lg';
  placement?: 'bottom-start' | 'bottom-end';
  label?: string;
  searchLabel?: string;
}

export function ComponentSelector<Component extends SelectableComponent>({
  components,
  value,
  defaultValue = '',
  onValueChange,
  onRemove,
  open,
  defaultOpen = false,
  onOpenChange,
  query,
  defaultQuery = '',
  onQueryChange,
  inverted = true,
  size = 'md',
  placement = 'bottom-start',
  label = 'Component',
  searchLabel = 'Search components',
  className,
  onKeyDown,
  onBlur,
  ref,
  ...rest
}: ComponentSelectorProps<Component>) {
  // Ties the trigger to the panel and, with "-status" added, the search field to the count of
  // results.
  const panelId = useId();
  const [root, attachRoot] = useSharedRef(ref);
  const trigger = useRef<HTMLButtonElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const [chosenId, choose] = useControlled<string, [Component]>(value, defaultValue, onValueChange);
  const [shown, show] = useControlled(open, defaultOpen, onOpenChange);
  const [search, setSearch] = useControlled(query, defaultQuery, onQueryChange);
  // Starts true if a query is there from the start, so that the text narrowing the list can be
  // seen. It is kept here and not in SearchField, so it outlasts closing and opening the panel.
  const [searching, setSearching] = useState(search !== '');
  const { closeOnEscape, closeWhenLeft } = useDismissal(root, trigger, shown, () => show(false));
  // Measures the panel once it is in the page. If its right edge is at 1010 in a window 1000 wide,
  // it moves left by 1010 + 8 - 1000 = 18 pixels.
  useInWindow(panel, shown);

  // Spaces alone come down to an empty text, which every name includes, so the whole list is
  // shown.
  const wanted = search.trim().toLocaleLowerCase();
  const found = components.filter((component) => component.name.toLocaleLowerCase().includes(wanted));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape is heard for all controls inside
    <div
      {...rest}
      ref={attachRoot}
      className={memberClass(
        'component-selector',
        [size, placement, inverted && 'inverted', shown && 'open'],
        className,
      )}
      onKeyDown={chainHandlers(onKeyDown, closeOnEscape)}
      onBlur={chainHandlers(onBlur, closeWhenLeft)}
    >
      <button
        ref={trigger}
        type="button"
        className="component-selector__trigger"
        aria-expanded={shown}
        aria-controls={panelId}
        onClick={() => show(!shown)}
      >
        <span className="component-selector__label">{label}</span>{' '}
        <span className="component-selector__value">
          {components.find((component) => component.id === chosenId)?.name ?? 'Select component'}
        </span>
        <Icon icon={ChevronDown} size="small" className="component-selector__chevron" />
      </button>
      {shown && (
        // biome-ignore lint/a11y/useSemanticElements: the panel floats, it is no section of the page's text
        <div
          ref={panel}
          id={panelId}
          className="component-selector__panel"
          role="region"
          aria-label={`${label} selector`}
        >
          <SearchField
            label={searchLabel}
            text={search}
            onChange={setSearch}
            shown={searching}
            onShow={() => setSearching(true)}
            statusId={`${panelId}-status`}
            inverted={inverted}
          />
          {found.length > 0 && (
            <ul className="component-selector__list" aria-label="Components">
              {found.map((component) => (
                <ComponentSelectorItem
                  key={component.id}
                  name={component.name}
                  selected={component.id === chosenId}
                  inverted={inverted}
                  size={size}
                  onSelect={() => {
                    choose(component.id, component);
                    show(false);
                    // The entry that holds the focus goes away with the panel, so the focus must
                    // move or it would be lost. The trigger lies inside the root, so closeWhenLeft
                    // doesn't count this as leaving.
                    trigger.current?.focus();
                  }}
                  onRemove={onRemove && (() => onRemove(component))}
                />
              ))}
            </ul>
          )}
          <p
            className={found.length > 0 ? 'visually-hidden' : 'component-selector__empty'}
            id={`${panelId}-status`}
            role="status"
          >
            {found.length > 0 ? `${found.length} components found.` : 'No components found.'}
          </p>
        </div>
      )}
    </div>
  );
}
ComponentSelector.displayName = 'ComponentSelector';

interface SearchFieldProps {
  label: string;
  text: string;
  onChange: (text: string) => void;
  /**
   * Once on, nothing here turns it off: a further press on the button only moves the focus to the
   * field.
   */
  shown: boolean;
  onShow: () => void;
  statusId: string;
  inverted: boolean;
}

function SearchField({ label, text, onChange, shown, onShow, statusId, inverted }: SearchFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  const search = () => {
    onShow();
    // On the first press the field isn't in the page yet, so the focus waits a frame for React to
    // draw it. The panel may be gone by then, which the optional call allows for.
    requestAnimationFrame(() => field.current?.focus());
  };
  return (
    <div className="component-selector__search">
      <Button
        variant="ghost"
        size="small"
        inverted={inverted}
        aria-label={label}
        aria-expanded={shown}
        onClick={search}
        leadingIcon={<Icon icon={Search} size="small" />}
      />
      {shown && (
        <TextInput
          ref={field}
          type="search"
          size="small"
          inverted={inverted}
          className="component-selector__search-input"
          aria-label={label}
          aria-describedby={statusId}
          placeholder={label}
          value={text}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </div>
  );
}
