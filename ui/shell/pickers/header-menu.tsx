import './header-menu.css';
import { ChevronDown, ChevronUp } from 'lucide-react';
import { type ReactNode, type RefObject, useId, useRef } from 'react';
import { Icon, type IconComponent, LinkOrButton, Spinner, useDismissal, useFocusReturn } from '../../kit/kit.ts';

export interface HeaderMenuProps {
  /** The picker's own block. */
  block: string;
  /** What the trigger names, for those who can't see where it stands. */
  label: string;
  name: string;
  icon?: IconComponent;
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  disabled?: boolean;
  /** Something chosen in the list is under way. */
  isWorking?: boolean;
  /** One of the block's modifiers, for the list. */
  modifier?: string | undefined;
  children: ReactNode;
}

/** A button in the header and the list below it. */
export function HeaderMenu({
  block,
  label,
  name,
  icon,
  isOpen,
  onOpenChange,
  disabled,
  isWorking,
  modifier,
  children,
}: HeaderMenuProps) {
  const id = useId();
  const root = useRef<HTMLDivElement>(null);
  const trigger = useRef<HTMLButtonElement>(null);
  const { closeOnEscape, closeWhenLeft } = useDismissal(root, trigger, isOpen, () => onOpenChange(false));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape is heard for all controls inside
    <div ref={root} className={`header-menu ${block}`} onKeyDown={closeOnEscape} onBlur={closeWhenLeft} data-no-drag="">
      <LinkOrButton
        ref={trigger}
        className={`header-menu__trigger ${block}__trigger`}
        aria-label={`${label}: ${name}`}
        title={name}
        aria-expanded={isOpen}
        aria-controls={id}
        aria-busy={isWorking || undefined}
        disabled={disabled || isWorking}
        onClick={() => onOpenChange(!isOpen)}
      >
        {icon && <Icon icon={icon} size="small" tone="muted" />}
        <span className="header-menu__name">{name}</span>
        {isWorking ? (
          <Spinner size="small" announce={false} />
        ) : (
          <Icon icon={isOpen ? ChevronUp : ChevronDown} size="small" tone="muted" />
        )}
      </LinkOrButton>
      {isOpen && (
        <Dropdown key={modifier} id={id} label={label} trigger={trigger} className={dropdownClass(block, modifier)}>
          {children}
        </Dropdown>
      )}
    </div>
  );
}

const dropdownClass = (block: string, modifier: string | undefined) =>
  ['header-menu__dropdown', `${block}__dropdown`, modifier && `${block}__dropdown--${modifier}`]
    .filter(Boolean)
    .join(' ');

interface DropdownProps {
  id: string;
  label: string;
  trigger: RefObject<HTMLButtonElement | null>;
  className: string;
  children: ReactNode;
}

function Dropdown({ id, label, trigger, className, children }: DropdownProps) {
  const dropdown = useRef<HTMLDivElement>(null);
  useFocusReturn(dropdown, trigger);
  return (
    // biome-ignore lint/a11y/useSemanticElements: the list floats, it is no section of the page's text
    <div ref={dropdown} id={id} role="group" aria-label={label} className={className}>
      {children}
    </div>
  );
}

/** A run of entries under a small heading. */
export function HeaderMenuSection({ label, children }: { label?: string; children: ReactNode }) {
  const id = useId();
  return (
    <section className="header-menu__section" aria-labelledby={label && id}>
      {label && (
        <h2 id={id} className="header-menu__label">
          {label}
        </h2>
      )}
      {children}
    </section>
  );
}

export function HeaderMenuError({ children }: { children: ReactNode }) {
  return (
    <p className="header-menu__error" role="alert">
      {children}
    </p>
  );
}
