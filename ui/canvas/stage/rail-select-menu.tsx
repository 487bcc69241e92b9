/*
 * Combines a button, for the rail or for a toolbar, with a floating list of options. The value
 * belongs to the parent: a click on an option reports it through onChange, and the button changes
 * once the parent passes the new value. The only state here is the menu's place, which also says
 * whether it is open.
 */
import '../controls/canvas-button.css';
import './rail-select-menu.css';
import { Check, ChevronDown } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { Button, Icon, type IconComponent } from '../../kit/kit.ts';
import { FloatingMenu } from '../../studio/floating-menu.tsx';
import { RailButton } from '../../studio/rail.tsx';

export interface RailMenuOption {
  value: string;
  label: string;
}

export interface RailSelectMenuProps {
  icon: IconComponent;
  label: string;
  value: string;
  options: readonly RailMenuOption[];
  onChange: (value: string) => void;
  /** Whether the button carries the value's label. In the options bar only. */
  showValue?: boolean;
  title?: string;
  variant?: 'toolbar' | 'rail';
  active?: boolean;
  /** The key that presses the button. */
  shortcut?: string;
  /**
   * Ends up as the button's data-tool attribute.
   */
  toolId?: string;
}

/** A tool that is set to one of several values. */
export function RailSelectMenu({
  icon,
  label,
  value,
  options,
  onChange,
  showValue = false,
  title = label,
  variant = 'toolbar',
  active = false,
  shortcut,
  toolId,
}: RailSelectMenuProps) {
  const trigger = useRef<HTMLButtonElement>(null);
  // Null while closed, so there is no second flag that could disagree with the position.
  const [at, setAt] = useState<{ x: number; y: number } | null>(null);
  const isRail = variant === 'rail';
  // Undefined when no option has this value. The accessible name then falls back to the raw value,
  // and showValue shows no text.
  const current = options.find((option) => option.value === value);

  const open = () => {
    const { left, right, top, bottom } = (trigger.current as HTMLElement).getBoundingClientRect();
    // Beside the button in the rail, below it elsewhere: a toolbar button with its left at 100 and
    // its bottom at 40 opens the menu at 100, 46.
    setAt(isRail ? { x: right + 8, y: top } : { x: left, y: bottom + 6 });
  };
  const close = () => {
    setAt(null);
    // Without this, focus would be lost with the option that held it when the menu goes.
    trigger.current?.focus();
  };
  // In the rail, up and down lead from tool to tool.
  const openOnArrow = (event: KeyboardEvent) => {
    if (at || event.key !== (isRail ? 'ArrowRight' : 'ArrowDown')) return;
    event.preventDefault();
    open();
  };
  // Shared by both kinds of button. The title is joined from the parts that apply, such as “Stage
  // width (W) · Fill” in the rail. The shortcut is only described here, not bound to a key.
  const button = {
    ref: trigger,
    title: [title, shortcut && ` (${shortcut})`, isRail && current && ` · ${current.label}`].filter(Boolean).join(''),
    'aria-label': `${label}: ${current?.label ?? value}`,
    'aria-haspopup': 'listbox',
    'aria-expanded': at !== null,
    'aria-keyshortcuts': shortcut,
    'data-tool': toolId,
    onClick: () => (at ? close() : open()),
    onKeyDown: openOnArrow,
  } as const;
  return (
    <>
      {isRail ? (
        <RailButton {...button} icon={icon} pressed={active} />
      ) : (
        <Button
          {...button}
          className="canvas-button"
          variant="ghost"
          size="small"
          leadingIcon={<Icon icon={icon} />}
          trailingIcon={<Icon icon={ChevronDown} />}
        >
          {showValue && current?.label}
        </Button>
      )}
      {at && (
        <FloatingMenu role="listbox" label={label} at={at} trigger={trigger} onDismiss={close}>
          <span className="rail-select-menu__label" aria-hidden="true">
            {label}
          </span>
          {options.map((option) => (
            <button
              key={option.value}
              type="button"
              role="option"
              tabIndex={-1}
              aria-selected={option.value === value}
              onClick={() => {
                // Closing first puts focus back on the button before onChange runs, so a handler
                // that moves focus has the last word.
                close();
                onChange(option.value);
              }}
            >
              <Icon icon={Check} size="small" className="rail-select-menu__check" />
              {option.label}
            </button>
          ))}
        </FloatingMenu>
      )}
    </>
  );
}
RailSelectMenu.displayName = 'RailSelectMenu';
