/*
 * Renders buttons that stay pressed, either on their own or in a group with one chosen value. The
 * group holds that value and hands it down by context, together with `select` and the look its
 * buttons share. A button with a `value` in a group compares it with the chosen one and calls
 * `select` when clicked; any other button keeps its own pressed state. While inactive, a button
 * may fold down to its icon, and its text then serves as accessible name and tooltip.
 */
import './toggle-button.css';
import { Children, createContext, type ReactNode, useContext } from 'react';
import { Button, type ButtonProps } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { isPart } from '../foundation/content.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { Icon, type IconComponent } from '../icon/icon.tsx';
import { Tooltip } from '../tooltip/tooltip.tsx';

type ToggleButtonSize = 'sm' | 'md' | 'lg';

interface ToggleButtonGroupContextValue {
  value: string;
  select: (value: string) => void;
  size: ToggleButtonSize;
  inverted: boolean;
  collapseInactiveLabels: boolean;
}

/**
 * It is `null` outside a group, which is how a button knows that it stands alone.
 */
const ToggleButtonGroupContext = createContext<ToggleButtonGroupContextValue | null>(null);

export interface ToggleButtonGroupProps extends Omit<React.ComponentProps<'div'>, 'defaultValue'> {
  value?: string;
  defaultValue?: string;
  onValueChange?: (value: string) => void;
  size?: ToggleButtonSize;
  inverted?: boolean;
  /** Leaves the buttons that aren't chosen their icon only. */
  collapseInactiveLabels?: boolean;
}

export function ToggleButtonGroup({
  value,
  defaultValue,
  onValueChange,
  size = 'md',
  inverted = false,
  collapseInactiveLabels = true,
  className,
  children,
  ...rest
}: ToggleButtonGroupProps) {
  const [chosen, choose] = useControlled(value, () => defaultValue ?? firstValue(children), onValueChange);
  const select = (next: string) => {
    // A click on the chosen button ends here, so clicking can't leave the group without a choice
    // and `onValueChange` hears of changes only.
    if (next !== chosen) choose(next);
  };
  return (
    <ToggleButtonGroupContext value={{ value: chosen, select, size, inverted, collapseInactiveLabels }}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would disable and lay out its buttons in its own way. */}
      <div
        {...rest}
        role="group"
        className={memberClass('toggle-button-group', [size, inverted && 'inverted'], className)}
      >
        {children}
      </div>
    </ToggleButtonGroupContext>
  );
}
ToggleButtonGroup.displayName = 'ToggleButtonGroup';

export interface ToggleButtonProps
  extends Omit<ButtonProps, 'variant' | 'size' | 'value' | 'fullWidth' | 'loading' | 'leadingIcon' | 'trailingIcon'> {
  /** What the button stands for in its group. */
  value?: string;
  /**
   * Has no effect in a group once `value` is set, since the group's choice decides then.
   */
  pressed?: boolean;
  defaultPressed?: boolean;
  onPressedChange?: (pressed: boolean) => void;
  icon?: IconComponent;
  /**
   * Read outside a group only; inside one, `collapseInactiveLabels` takes its place.
   */
  collapseWhenInactive?: boolean;
  size?: ToggleButtonSize;
}

export function ToggleButton({
  value,
  pressed,
  defaultPressed = false,
  onPressedChange,
  href,
  icon,
  collapseWhenInactive = false,
  size = 'md',
  inverted = false,
  disabled = false,
  className,
  onClick,
  children,
  ...rest
}: ToggleButtonProps) {
  const group = useContext(ToggleButtonGroupContext);
  const [ownPressed, setOwnPressed] = useControlled(pressed, defaultPressed, onPressedChange);
  // A button without a `value` still takes size, inversion and folding from its group, but flips
  // by itself and leaves the group's choice alone.
  const chosenByGroup = group !== null && value !== undefined;
  const active = chosenByGroup ? group.value === value : ownPressed;

  const hasLabel = Children.toArray(children).length > 0;
  // Folding needs an icon, or nothing would be left to see. `canCollapse` doesn't depend on
  // `active`, so the tooltip wrapper below stays in place when the choice moves; only `collapsed`
  // changes.
  const canCollapse = icon !== undefined && hasLabel && (group ? group.collapseInactiveLabels : collapseWhenInactive);
  const collapsed = canCollapse && !active;
  const text = textOf(children);

  // With an `href` the active state is told by `aria-current`, because `aria-pressed` is meant for
  // buttons. The caller's `onClick` comes first in the chain and can hold back the change by
  // preventing the event's default.
  const button = (
    <Button
      {...rest}
      variant="secondary"
      size="small"
      inverted={group ? group.inverted : inverted}
      href={href}
      disabled={disabled}
      leadingIcon={icon && <Icon icon={icon} size="small" />}
      aria-label={rest['aria-label'] ?? (collapsed ? text : undefined)}
      aria-pressed={href === undefined ? active : undefined}
      aria-current={href !== undefined && active ? 'page' : undefined}
      className={memberClass(
        'toggle-button',
        [
          group ? group.size : size,
          (group ? group.inverted : inverted) && 'inverted',
          active && 'active',
          collapsed && 'collapsed',
          !hasLabel && 'icon-only',
        ],
        className,
      )}
      onClick={chainHandlers(onClick, () => (chosenByGroup ? group.select(value) : setOwnPressed(!ownPressed)))}
    >
      {hasLabel && <span className="toggle-button__text">{children}</span>}
    </Button>
  );

  if (!canCollapse || disabled || !text) return button;
  // The tooltip stays around the button while its label shows: taking it away would replace the button under the focus.
  return (
    <Tooltip content={text} placement="bottom" disabled={!collapsed}>
      {button}
    </Tooltip>
  );
}
ToggleButton.displayName = 'ToggleButton';

/**
 * Joins a label made of strings and numbers: `Page {2}` has the parts 'Page ' and 2 and gives
 * 'Page 2'. An empty label, or one with an element in it, gives undefined, and the button then
 * goes without a tooltip.
 */
function textOf(label: ReactNode): string | undefined {
  const parts = Children.toArray(label);
  return parts.length > 0 && parts.every((part) => typeof part === 'string' || typeof part === 'number')
    ? parts.join('')
    : undefined;
}

/**
 * Finds the group's first choice when the caller names none. Disabled buttons and those without a
 * `value` are passed over, so a disabled 'phone' before 'tablet' gives 'tablet'. Only direct
 * children are looked at: a button inside a fragment or another component isn't found, and with no
 * match the result is an empty string.
 */
function firstValue(children: ReactNode): string {
  const buttons = Children.toArray(children).filter((child) => isPart<ToggleButtonProps>(child, ToggleButton));
  return buttons.find(({ props }) => !props.disabled && props.value !== undefined)?.props.value ?? '';
}
