/*
 * Draws headed panels and holds the value of the open one in a single state, so that opening a
 * panel closes the one before it. The value goes down by context; each item compares it with its
 * own and hands the result, with the ids that tie trigger and panel together, to its parts by a
 * second context. A click on a trigger goes back up through `toggle`.
 */
import './accordion.css';
import { ChevronRight } from 'lucide-react';
import { type ComponentProps, createContext, type ReactNode, use, useState } from 'react';
import { classNames, memberClass } from '../foundation/class-names.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { idPart, useCleanId } from '../foundation/ids.ts';
import { Icon, type IconComponent } from '../icon/icon.tsx';

interface AccordionState {
  baseId: string;
  /**
   * Undefined when no default was given or the open item was closed again.
   */
  expanded: string | undefined;
  toggle: (value: string) => void;
}

interface ItemState {
  value: string;
  disabled: boolean;
  expanded: boolean;
  triggerId: string;
  panelId: string;
}

/**
 * Null stands for a missing parent, which `useParent` turns into an error.
 */
const AccordionContext = createContext<AccordionState | null>(null);
const ItemContext = createContext<ItemState | null>(null);

export interface AccordionProps extends ComponentProps<'div'> {
  /** The value of the item that is open at first. */
  defaultValue?: string;
  size?: 'md' | 'sm';
}

/** A list of headed panels of which one at most is open. */
export function Accordion({ defaultValue, size = 'md', className, ...rest }: AccordionProps) {
  const baseId = useCleanId();
  // The default counts for the first draw only; a later change of the prop moves nothing.
  const [expanded, setExpanded] = useState(defaultValue);
  // Works from the latest state: with "a" open, `toggle('a')` gives undefined and `toggle('b')`
  // gives "b".
  const toggle = (value: string) => setExpanded((current) => (current === value ? undefined : value));
  return (
    <AccordionContext value={{ baseId, expanded, toggle }}>
      <div {...rest} className={memberClass('accordion', [size === 'sm' && size], className)} />
    </AccordionContext>
  );
}
Accordion.displayName = 'Accordion';

export interface AccordionItemProps extends ComponentProps<'div'> {
  /** Unique in its accordion. */
  value: string;
  /**
   * Blocks the trigger, not the panel: a disabled item named by `defaultValue` still starts open.
   */
  disabled?: boolean;
}

export function AccordionItem({ value, disabled = false, className, ...rest }: AccordionItemProps) {
  const { baseId, expanded: expandedValue } = useParent(AccordionContext, 'AccordionItem', 'Accordion');
  const expanded = expandedValue === value;
  // Two items with the same value would share these ids and open together, hence the rule that
  // values are unique.
  const item = {
    value,
    disabled,
    expanded,
    triggerId: `${baseId}-trigger-${idPart(value)}`,
    panelId: `${baseId}-panel-${idPart(value)}`,
  };
  return (
    <ItemContext value={item}>
      <div
        {...rest}
        className={memberClass('accordion__item', [expanded && 'expanded', disabled && 'disabled'], className)}
        data-state={expanded ? 'expanded' : 'collapsed'}
        data-disabled={disabled ? '' : undefined}
      />
    </ItemContext>
  );
}
AccordionItem.displayName = 'AccordionItem';

export interface AccordionTriggerProps extends ComponentProps<'button'> {
  icon?: IconComponent;
  /**
   * Left out on null and undefined, so a count of 0 is still drawn.
   */
  badge?: ReactNode;
}

export function AccordionTrigger({
  icon,
  badge,
  disabled = false,
  onClick,
  className,
  children,
  ...rest
}: AccordionTriggerProps) {
  // The accordion is looked up first, so a trigger with no parent at all names Accordion as the
  // missing one.
  const { toggle } = useParent(AccordionContext, 'AccordionTrigger', 'Accordion');
  const item = useParent(ItemContext, 'AccordionTrigger', 'AccordionItem');
  // The id, the type and the ARIA state come after `rest`, so a caller can't break the tie to the
  // panel. The caller's `onClick` is chained before the toggle, and calling `preventDefault` in it
  // leaves the panels as they are.
  return (
    <h3 className="accordion__heading">
      <button
        {...rest}
        type="button"
        id={item.triggerId}
        className={classNames('accordion__trigger', className)}
        disabled={item.disabled || disabled}
        aria-expanded={item.expanded}
        aria-controls={item.panelId}
        onClick={chainHandlers(onClick, () => toggle(item.value))}
      >
        {icon && (
          <span className="accordion__leading-icon" aria-hidden="true">
            <Icon icon={icon} />
          </span>
        )}
        <span className="accordion__label">{children}</span>
        {badge != null && <span className="accordion__badge">{badge}</span>}
        <span className="accordion__indicator" aria-hidden="true">
          <Icon icon={ChevronRight} />
        </span>
      </button>
    </h3>
  );
}
AccordionTrigger.displayName = 'AccordionTrigger';

/**
 * A closed panel is hidden rather than unmounted, so whatever is inside keeps its state.
 */
export function AccordionContent({ className, children, ...rest }: ComponentProps<'div'>) {
  const item = useParent(ItemContext, 'AccordionContent', 'AccordionItem');
  return (
    // biome-ignore lint/a11y/useSemanticElements: the panel is a div to its callers, by type and by reference.
    <div
      {...rest}
      id={item.panelId}
      className={classNames('accordion__content', className)}
      role="region"
      aria-labelledby={item.triggerId}
      hidden={!item.expanded}
    >
      <div className="accordion__content-inner">{children}</div>
    </div>
  );
}
AccordionContent.displayName = 'AccordionContent';

function useParent<State>(context: React.Context<State | null>, part: string, parent: string): State {
  const state = use(context);
  if (state === null) throw new Error(`${part} must be used within ${parent}.`);
  return state;
}
