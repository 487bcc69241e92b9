/*
 * Draws a message that can close itself after a time, by its button or at the host's wish. All
 * three meet in one open state: the timer and the button both call `show(false)`, which asks the
 * host when `open` is given and otherwise hides the alert. A hidden alert renders nothing but
 * stays mounted, so its state and effect live on and a new opening starts the time afresh.
 */
import './alert.css';
import { CircleCheck, CircleX, Info, TriangleAlert, X } from 'lucide-react';
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useId } from 'react';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { Icon } from '../icon/icon.tsx';

/**
 * The keys also define the type of `variant`, so a new variant starts with an entry here.
 */
const GLYPHS = { info: Info, success: CircleCheck, warning: TriangleAlert, error: CircleX };

export interface AlertProps extends ComponentProps<'div'> {
  variant?: keyof typeof GLYPHS;
  heading?: ReactNode;
  action?: ReactNode;
  dismissible?: boolean;
  closeLabel?: string;
  open?: boolean;
  defaultOpen?: boolean;
  /**
   * A new function here restarts a running `autoDismiss`: with 3000 ms set and 2000 gone, the
   * alert waits another 3000.
   */
  onOpenChange?: (open: boolean) => void;
  /** Milliseconds until the alert closes itself. */
  autoDismiss?: number;
  /** Lets a warning or an error interrupt a screen reader. */
  announce?: boolean;
  placement?: 'within-content' | 'page-top';
  inverted?: boolean;
}

export function Alert({
  variant = 'info',
  heading,
  action,
  dismissible = false,
  closeLabel = 'Dismiss alert',
  open,
  defaultOpen = true,
  onOpenChange,
  autoDismiss = 0,
  announce = true,
  placement = 'within-content',
  inverted = false,
  className,
  children,
  ...rest
}: AlertProps) {
  const headingId = useId();
  const [shown, show] = useControlled(open, defaultOpen, onOpenChange);
  // Lets the timer call the newest `show` without making it a dependency of the effect.
  const close = useEffectEvent(() => show(false));

  // biome-ignore lint/correctness/useExhaustiveDependencies: another handler begins the time anew
  useEffect(() => {
    // Zero, the default, and negative times mean that the alert stays until something else closes
    // it.
    if (!shown || autoDismiss <= 0) return;
    const timer = setTimeout(() => close(), autoDismiss);
    // Runs before each restart and on unmounting, so at most one timer is pending and none fires
    // for an alert already closed.
    return () => clearTimeout(timer);
  }, [shown, autoDismiss, onOpenChange]);

  // Stands below the hooks, which have to run in the same order whether the alert is shown or not.
  if (!shown) return null;
  // Info and success never interrupt, whatever `announce` says. For the other two the live
  // attributes are spread after `rest`, so they replace a `role` from the host.
  const urgent = announce && (variant === 'warning' || variant === 'error');
  return (
    <div
      {...rest}
      {...(urgent && { role: 'alert', 'aria-live': 'assertive', 'aria-atomic': true })}
      {...(heading && { 'aria-labelledby': headingId })}
      className={memberClass('alert', [variant, placement, inverted && 'inverted'], className)}
    >
      <Icon icon={GLYPHS[variant]} tone={variant} className="alert__icon" />
      <div className="alert__content">
        {heading && (
          <p id={headingId} className="alert__heading">
            {heading}
          </p>
        )}
        {children && <div className="alert__message">{children}</div>}
        {action && <div className="alert__action">{action}</div>}
      </div>
      {dismissible && (
        <Button
          variant="tertiary"
          size="small"
          inverted={inverted}
          className="alert__close"
          aria-label={closeLabel}
          leadingIcon={<Icon icon={X} size="small" />}
          onClick={() => show(false)}
        />
      )}
    </div>
  );
}
