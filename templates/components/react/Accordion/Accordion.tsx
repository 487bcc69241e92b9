/*
 * Renders sections that open and close, from parts that the caller nests. The outer component
 * keeps the list of open values, or takes it from its owner, and hands it down by context with a
 * function that reports a new list. A click on a trigger works out the next list and reports it,
 * and the parts then read from the list whether their section is open. An item passes its value to
 * the parts inside it, from which trigger and panel derive matching ids. Any part used outside an
 * accordion throws.
 */
import {
  type ButtonHTMLAttributes,
  createContext,
  forwardRef,
  type HTMLAttributes,
  type KeyboardEvent,
  useContext,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react';
import './Accordion.css';

export interface AccordionProps extends Omit<HTMLAttributes<HTMLDivElement>, 'defaultValue'> {
  variant?: 'default' | 'bordered' | undefined;
  size?: 'sm' | 'md' | 'lg' | undefined;
  /** Lets several sections be open at once. */
  allowMultiple?: boolean | undefined;
  /** Lets all sections be closed. */
  collapsible?: boolean | undefined;
  /** The sections that are open at first. */
  defaultValue?: ReadonlyArray<string> | undefined;
  /** The open sections, for an accordion whose owner keeps them. */
  value?: ReadonlyArray<string> | undefined;
  /**
   * Gets the whole new list of open sections, not just the one that was clicked, whether or not
   * the owner passes `value`.
   */
  onValueChange?: ((value: string[]) => void) | undefined;
  /**
   * Disables every trigger. Sections that are open stay open.
   */
  disabled?: boolean | undefined;
  /** Where the sections' headings stand among those of the page. */
  headingLevel?: 2 | 3 | 4 | 5 | 6 | undefined;
}

export interface AccordionItemProps extends HTMLAttributes<HTMLDivElement> {
  /** Names the section within its accordion. */
  value: string;
  disabled?: boolean | undefined;
}

export interface AccordionTriggerProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  /** The section's value, by default that of the enclosing item. */
  value?: string | undefined;
}

export interface AccordionContentProps extends HTMLAttributes<HTMLDivElement> {
  /** The section's value, by default that of the enclosing item. */
  value?: string | undefined;
}

interface AccordionState {
  id: string;
  open: ReadonlyArray<string>;
  report: (open: string[]) => void;
  allowMultiple: boolean;
  collapsible: boolean;
  disabled: boolean;
  size: NonNullable<AccordionProps['size']>;
  headingLevel: NonNullable<AccordionProps['headingLevel']>;
}

const AccordionContext = createContext<AccordionState | null>(null);
/**
 * Has a usable default, unlike the accordion's context, so a trigger or panel with a `value` of
 * its own works without an item around it.
 */
const ItemContext = createContext<{ value?: string; disabled: boolean }>({ disabled: false });

const ICON_SIZES = { sm: 16, md: 20, lg: 24 };

export const Accordion = forwardRef<HTMLDivElement, AccordionProps>(
  (
    {
      variant = 'default',
      size = 'md',
      allowMultiple = false,
      collapsible = true,
      defaultValue = [],
      value,
      onValueChange,
      disabled = false,
      headingLevel = 3,
      className,
      ...rest
    },
    ref,
  ) => {
    // Becomes part of the ids below, so that two accordions on a page may both have a section
    // "item-1".
    const id = useId();
    // `defaultValue` counts on the first render only; changing it later opens or closes nothing.
    const [ownValue, setOwnValue] = useState(defaultValue);
    // With a `value` from the owner, nothing changes on screen until the owner passes a new one.
    // An empty list counts as such a value; only `undefined` leaves the state to the accordion.
    const report = (open: string[]) => {
      if (value === undefined) setOwnValue(open);
      onValueChange?.(open);
    };
    const classes = [
      'accordion',
      `accordion--${variant}`,
      `accordion--${size}`,
      disabled && 'accordion--disabled',
      className,
    ];
    return (
      <AccordionContext.Provider
        value={{ id, open: value ?? ownValue, report, allowMultiple, collapsible, disabled, size, headingLevel }}
      >
        <div {...rest} ref={ref} className={classes.filter(Boolean).join(' ')} />
      </AccordionContext.Provider>
    );
  },
);

Accordion.displayName = 'Accordion';

export const AccordionItem = forwardRef<HTMLDivElement, AccordionItemProps>(
  ({ value, disabled: ownDisabled = false, className, ...rest }, ref) => {
    const accordion = useAccordion();
    // An item can't opt out of a disabled accordion: `disabled={false}` on it changes nothing
    // there.
    const disabled = accordion.disabled || ownDisabled;
    const classes = [
      'accordion__item',
      accordion.open.includes(value) && 'accordion__item--expanded',
      disabled && 'accordion__item--disabled',
      className,
    ];
    return (
      <ItemContext.Provider value={{ value, disabled }}>
        <div {...rest} ref={ref} className={classes.filter(Boolean).join(' ')} data-value={value} />
      </ItemContext.Provider>
    );
  },
);

AccordionItem.displayName = 'AccordionItem';

export const AccordionTrigger = forwardRef<HTMLButtonElement, AccordionTriggerProps>(
  ({ value, disabled = false, className, children, onClick, onKeyDown, ...rest }, ref) => {
    // The rest stays in `accordion` because `disabled` already names the trigger's own prop.
    const { open, report, allowMultiple, collapsible, size, headingLevel, ...accordion } = useAccordion();
    const item = useContext(ItemContext);
    const { section, isOpen, triggerId, contentId } = useSection(value);

    const others = open.filter((one) => one !== section);
    // True for the open section that a click may not close. Without `collapsible`, that is
    // "item-1" when it is open alone; with `allowMultiple` and "item-3" open too, either may
    // close. It is announced by `aria-disabled` instead of `disabled`, so that the button keeps
    // its focus.
    const mustStayOpen = isOpen && !collapsible && !(allowMultiple && others.length > 0);

    // With "item-1" open, a click on "item-3" reports ["item-1", "item-3"] if several may be open,
    // else ["item-3"]. A click on an open section takes it off the list, unless it has to stay
    // open.
    const toggle = () => {
      if (!section) return;
      if (!isOpen) report(allowMultiple ? [...open, section] : [section]);
      else if (!allowMultiple) report(collapsible ? [] : [section]);
      else if (collapsible || others.length > 0) report(others);
    };

    const Heading = `h${headingLevel}` as const;
    const classes = ['accordion__trigger', isOpen && 'accordion__trigger--expanded', className];
    return (
      <Heading className="accordion__heading">
        <button
          {...rest}
          ref={ref}
          type="button"
          id={triggerId}
          className={classes.filter(Boolean).join(' ')}
          disabled={accordion.disabled || item.disabled || disabled}
          aria-expanded={isOpen}
          aria-disabled={mustStayOpen ? 'true' : rest['aria-disabled']}
          aria-controls={contentId}
          onClick={(event) => {
            // The caller's handler runs first, and the section toggles whatever that handler does.
            onClick?.(event);
            toggle();
          }}
          onKeyDown={(event) => {
            onKeyDown?.(event);
            moveFocus(event);
          }}
        >
          <span className="accordion__trigger-content">{children}</span>
          <svg
            className="accordion__icon"
            aria-hidden="true"
            width={ICON_SIZES[size]}
            height={ICON_SIZES[size]}
            viewBox="0 0 24 24"
            fill="none"
            stroke="currentColor"
            strokeWidth={2}
            strokeLinecap="round"
            strokeLinejoin="round"
          >
            <path d="M6 9l6 6 6-6" />
          </svg>
        </button>
      </Heading>
    );
  },
);

AccordionTrigger.displayName = 'AccordionTrigger';

export const AccordionContent = forwardRef<HTMLDivElement, AccordionContentProps>(
  ({ value, className, style, children, ...rest }, ref) => {
    const { isOpen, triggerId, contentId } = useSection(value);
    // The inner element is measured because the outer one gets a fixed height, 0 while closed. The
    // content stays mounted in a closed section, so its full height is known before it opens.
    const inner = useRef<HTMLDivElement>(null);
    // Unknown at first, so that a section that starts open stands there open instead of sliding.
    const [height, setHeight] = useState<number>();

    // Runs again when the children change. The first measurement is made directly, so there is a
    // height even where no observer exists.
    useEffect(() => {
      const element = inner.current;
      if (!element) return;
      const measure = () => setHeight(element.scrollHeight);
      measure();
      // Pictures load and text wraps anew without React hearing of it. Test environments without layout lack it.
      if (typeof ResizeObserver === 'undefined') return;
      const observer = new ResizeObserver(measure);
      observer.observe(element);
      return () => observer.disconnect();
    }, [children]);

    const classes = ['accordion__content', isOpen && 'accordion__content--expanded', className];
    return (
      <div
        {...rest}
        ref={ref}
        id={contentId}
        className={classes.filter(Boolean).join(' ')}
        role="region"
        aria-labelledby={triggerId}
        style={{ ...style, height: isOpen ? height : 0 }}
      >
        <div ref={inner} className="accordion__content-inner">
          {children}
        </div>
      </div>
    );
  },
);

AccordionContent.displayName = 'AccordionContent';

function useAccordion(): AccordionState {
  const accordion = useContext(AccordionContext);
  if (!accordion) throw new Error('Accordion compound components must be used within Accordion');
  return accordion;
}

/** What a trigger and its panel have to agree on. */
function useSection(value: string | undefined) {
  const { id, open } = useAccordion();
  const item = useContext(ItemContext);
  const ownId = useId();
  // `||` makes an empty value fall back to the item's, just as a missing one does.
  const section = value || item.value;
  // A space would make two ids of one.
  const name = `${id}-${(section || ownId).replace(/\s+/g, '-')}`;
  return {
    section,
    isOpen: section !== undefined && open.includes(section),
    triggerId: `accordion-trigger-${name}`,
    contentId: `accordion-content-${name}`,
  };
}

/**
 * The arrow keys, Home and End go from one trigger of the accordion to another, past accordions inside its sections and
 * past what is disabled, which takes no focus.
 */
function moveFocus(event: KeyboardEvent<HTMLButtonElement>) {
  const own = event.currentTarget;
  const accordion = own.closest('.accordion');
  const triggers = [...(accordion?.querySelectorAll<HTMLElement>('.accordion__trigger') ?? [])].filter(
    (trigger) => trigger.closest('.accordion') === accordion && !trigger.matches(':disabled'),
  );
  const at = triggers.indexOf(own);
  // Wraps around at both ends. With three triggers, ArrowDown on the last gives 3 % 3 = 0, and
  // ArrowUp on the first gives (0 - 1 + 3) % 3 = 2.
  const target = {
    ArrowDown: (at + 1) % triggers.length,
    ArrowUp: (at - 1 + triggers.length) % triggers.length,
    Home: 0,
    End: triggers.length - 1,
  }[event.key];
  // Other keys keep their usual effect. The check is for `undefined` because 0 is a valid target,
  // the first trigger.
  if (target === undefined) return;
  // Keeps the page from scrolling on these keys.
  event.preventDefault();
  triggers[target]?.focus();
}
