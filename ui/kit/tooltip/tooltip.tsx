import './tooltip.css';
import {
  arrow,
  autoUpdate,
  flip,
  hide,
  offset,
  type Placement,
  safePolygon,
  shift,
  useDismiss,
  useFloating,
  useFocus,
  useHover,
  useInteractions,
  useMergeRefs,
} from '@floating-ui/react';
import {
  type ComponentProps,
  cloneElement,
  Fragment,
  isValidElement,
  type ReactElement,
  type ReactNode,
  type Ref,
  useId,
  useRef,
  useState,
} from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { idList } from '../foundation/ids.ts';

const GAP = 8;

export interface TooltipProps extends Omit<ComponentProps<'span'>, 'content'> {
  content: ReactNode;
  /** The trigger. Anything but a single element is wrapped in a focusable one. */
  children: ReactNode;
  placement?: Placement;
  defaultOpen?: boolean;
  disabled?: boolean;
  /** The id of the surface, not of the wrapper. */
  id?: string;
}

export function Tooltip({
  content,
  children,
  placement: preferred = 'top',
  defaultOpen = false,
  disabled = false,
  id,
  className,
  ...rest
}: TooltipProps) {
  const ownId = useId();
  const surfaceId = id ?? ownId;
  const [open, setOpen] = useState(defaultOpen);
  if (open && disabled) setOpen(false);

  const arrowElement = useRef<HTMLSpanElement>(null);
  const { refs, floatingStyles, context, placement, middlewareData } = useFloating({
    open,
    placement: preferred,
    strategy: 'fixed',
    middleware: [
      offset(GAP),
      flip({ padding: GAP }),
      shift({ padding: GAP }),
      arrow({ element: arrowElement, padding: GAP }),
      hide(),
    ],
    whileElementsMounted: autoUpdate,
    onOpenChange: (next, event, reason) => {
      // The press is spent: a dialog around the trigger stays open.
      if (reason === 'escape-key') event?.preventDefault();
      setOpen(next);
    },
  });

  const enabled = !disabled;
  const { getReferenceProps, getFloatingProps } = useInteractions([
    useHover(context, { enabled, delay: { open: 300, close: 100 }, move: false, handleClose: safePolygon() }),
    useFocus(context, { enabled }),
    useDismiss(context, { enabled, capture: { escapeKey: true }, bubbles: { escapeKey: true } }),
    // Without an event, so that a tooltip opened by a click still closes when the pointer leaves.
    { reference: enabled ? { onClick: () => context.onOpenChange(!open, undefined, 'click') } : {} },
  ]);

  const trigger = asTrigger(children);
  const setTrigger = useMergeRefs([refs.setReference, trigger.props.ref]);
  const setSurface = useMergeRefs([refs.setFloating, showOnTop]);
  // Else the surface would stay behind at the window's edge when the trigger is scrolled away.
  const visibility = middlewareData.hide?.referenceHidden ? 'hidden' : undefined;
  return (
    <span {...rest} className={memberClass('tooltip', [open && 'open', placement.split('-')[0]], className)}>
      {cloneElement(trigger, {
        ...getReferenceProps(trigger.props),
        ref: setTrigger,
        'aria-describedby': idList(trigger.props['aria-describedby'], open && surfaceId),
      })}
      {open && (
        <span
          {...getFloatingProps()}
          ref={setSurface}
          id={surfaceId}
          role="tooltip"
          popover="manual"
          className="tooltip__surface"
          style={{ ...floatingStyles, visibility }}
        >
          <span className="tooltip__content">{content}</span>
          <span
            ref={arrowElement}
            className="tooltip__arrow"
            style={{ left: middlewareData.arrow?.x, top: middlewareData.arrow?.y }}
          />
        </span>
      )}
    </span>
  );
}
Tooltip.displayName = 'Tooltip';

type Trigger = ReactElement<{ ref?: Ref<Element>; 'aria-describedby'?: string } & Record<string, unknown>>;

function asTrigger(children: ReactNode): Trigger {
  if (isValidElement(children) && children.type !== Fragment) return children as Trigger;
  const text = (
    <span
      className="tooltip__text-trigger"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: without focus a keyboard could not reach the description
      tabIndex={0}
    >
      {children}
    </span>
  );
  return text as Trigger;
}

/** The browser's top layer: there no scrolling parent clips the surface and nothing covers it. */
function showOnTop(surface: HTMLElement | null) {
  if (surface && !surface.matches(':popover-open')) surface.showPopover();
}
