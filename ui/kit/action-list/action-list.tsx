/*
 * Draws a list in which each entry holds one control: a link when `href` is given, a button
 * otherwise. The list hands `inverted` to its entries by context, while its size stays in its own
 * class. Within an entry the texts are split between the control's name and its description, which
 * are tied together by generated ids.
 */
import './action-list.css';
import { ChevronRight } from 'lucide-react';
import { type ComponentProps, createContext, type MouseEvent, type ReactNode, useContext, useId } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { hasContent } from '../foundation/content.ts';
import { idList } from '../foundation/ids.ts';
import { Icon } from '../icon/icon.tsx';

/**
 * False by default, so an entry can also be drawn without a list around it.
 */
const InvertedList = createContext(false);

export interface ActionListProps extends ComponentProps<'ul'> {
  size?: 'sm' | 'md' | 'lg';
  inverted?: boolean;
}

export function ActionList({ size = 'md', inverted = false, className, ...rest }: ActionListProps) {
  return (
    <InvertedList value={inverted}>
      <ul {...rest} className={memberClass('action-list', [size, inverted && 'inverted'], className)} />
    </InvertedList>
  );
}
ActionList.displayName = 'ActionList';

/**
 * `value` and `onClick` are redefined because here they mean the shown choice and the control's
 * handler. Other attributes go to the list item, not to the control.
 */
export interface ActionListItemProps extends Omit<ComponentProps<'li'>, 'value' | 'onClick'> {
  description?: ReactNode;
  /** What is chosen now. */
  value?: ReactNode;
  /** The text of the pill at the end; an empty one hides the pill. */
  actionLabel?: string;
  /** Makes the entry a link. */
  href?: string;
  destructive?: boolean;
  disabled?: boolean;
  inverted?: boolean;
  /**
   * Applies to the button; a link ignores it.
   */
  type?: 'button' | 'submit' | 'reset';
  onClick?: (event: MouseEvent<HTMLElement>) => void;
}

export function ActionListItem({
  description,
  value,
  actionLabel = 'Switch',
  href,
  destructive = false,
  disabled = false,
  inverted = false,
  type = 'button',
  onClick,
  className,
  children,
  ...rest
}: ActionListItemProps) {
  const id = useId();
  const [descriptionId, valueId] = [`${id}-description`, `${id}-value`];
  // Either one is enough: `inverted={false}` on an entry doesn't undo the list's setting.
  const isInverted = useContext(InvertedList) || inverted;
  // The same `hasContent` tests decide below whether the two spans are drawn, so the description
  // never points at an id that isn't there.
  const shared = {
    className: 'action-list-item__control',
    'aria-describedby': idList(hasContent(description) && descriptionId, hasContent(value) && valueId),
  };
  // The title alone names the control: the rest is hidden from its name and reaches it as its description.
  const content = (
    <>
      <span className="action-list-item__text">
        <span className="action-list-item__title">{children}</span>
        {hasContent(description) && (
          <>
            {' '}
            <span id={descriptionId} className="action-list-item__description" aria-hidden="true">
              {description}
            </span>
          </>
        )}
      </span>
      {hasContent(value) && (
        <span id={valueId} className="action-list-item__value" aria-hidden="true">
          {value}
        </span>
      )}
      {actionLabel && (
        <span className="action-list-item__action" aria-hidden="true">
          {actionLabel}
          <Icon icon={ChevronRight} size="small" />
        </span>
      )}
    </>
  );
  // A link knows no `disabled`, so a disabled one loses its `href`, leaves the tab order and gets
  // a handler that cancels the click in place of the caller's. An empty `href` still makes a link,
  // as the choice tests for undefined.
  return (
    <li
      {...rest}
      className={memberClass(
        'action-list-item',
        [destructive && 'destructive', disabled && 'disabled', isInverted && 'inverted'],
        className,
      )}
    >
      {href === undefined ? (
        <button {...shared} type={type} disabled={disabled} onClick={onClick}>
          {content}
        </button>
      ) : (
        <a
          {...shared}
          {...(disabled
            ? { 'aria-disabled': true, tabIndex: -1, onClick: (event) => event.preventDefault() }
            : { href, onClick })}
        >
          {content}
        </a>
      )}
    </li>
  );
}
ActionListItem.displayName = 'ActionListItem';
