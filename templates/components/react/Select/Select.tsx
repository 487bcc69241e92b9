import {
  forwardRef,
  type HTMLAttributes,
  type KeyboardEvent,
  useEffect,
  useId,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import './Select.css';

export interface SelectOption {
  /** Unique within one select. */
  value: string;
  label: string;
  disabled?: boolean | undefined;
}

export interface SelectProps extends Omit<HTMLAttributes<HTMLDivElement>, 'onChange' | 'defaultValue' | 'children'> {
  options: ReadonlyArray<SelectOption>;
  /** The selected option's value. The select keeps no choice of its own. */
  value?: string | undefined;
  /** Also called when its form is reset: with the first choice, or with an empty value if there was none. */
  onChange?: ((value: string, option: SelectOption) => void) | undefined;
  onOpen?: (() => void) | undefined;
  onClose?: (() => void) | undefined;
  placeholder?: string | undefined;
  label?: string | undefined;
  /** Takes the place of the helper text. */
  error?: string | undefined;
  helperText?: string | undefined;
  disabled?: boolean | undefined;
  required?: boolean | undefined;
  /** Under which a form sends the value. */
  name?: string | undefined;
  /** The id of the form, for a select that stands outside it. */
  form?: string | undefined;
}

const NONE = -1;

export const Select = forwardRef<HTMLDivElement, SelectProps>(
  (
    {
      options,
      value,
      onChange,
      onOpen,
      onClose,
      placeholder = 'Select an option',
      label,
      error,
      helperText,
      disabled = false,
      required = false,
      name,
      form,
      id,
      className,
      'aria-label': ariaLabel,
      ...rest
    },
    ref,
  ) => {
    const root = useRef<HTMLDivElement>(null);
    const list = useRef<HTMLUListElement>(null);
    const field = useRef<HTMLSelectElement>(null);
    const trigger = useRef<HTMLButtonElement>(null);
    const [firstValue] = useState(value);
    useImperativeHandle(ref, () => root.current as HTMLDivElement, []);
    const [isOpened, setOpened] = useState(false);
    const [highlighted, setHighlighted] = useState(NONE);

    const generatedId = useId();
    const selectId = id ?? generatedId;
    const labelId = `${selectId}-label`;
    const listId = `${selectId}-listbox`;
    const messageId = `${selectId}-message`;
    const optionId = (index: number) => `${selectId}-option-${index}`;

    const isOpen = isOpened && !disabled;
    const selected = options.findIndex((option) => option.value === value);
    const message = error || helperText;
    const naming = label ? { 'aria-labelledby': labelId } : { 'aria-label': ariaLabel ?? placeholder };

    /** The next enabled option in one direction, around the ends. */
    const enabledAfter = (start: number, step: 1 | -1) => {
      const count = options.length;
      const order = options.map((_, distance) => (start + step * (distance + 1) + count * 2) % count);
      return order.find((index) => !options[index]?.disabled) ?? NONE;
    };

    const open = () => {
      if (disabled || isOpen) return;
      setHighlighted(selected === NONE ? enabledAfter(NONE, 1) : selected);
      setOpened(true);
      onOpen?.();
    };

    const close = () => {
      setOpened(false);
      onClose?.();
    };

    const choose = (index: number) => {
      const option = options[index];
      if (!option || option.disabled) return;
      onChange?.(option.value, option);
      close();
    };

    // Otherwise it would open by itself once it is enabled again.
    useEffect(() => {
      if (isOpened && disabled) close();
    });

    /** For the keyboard: the pointer only reaches what is in view. */
    const highlight = (index: number) => {
      if (index === NONE) return;
      setHighlighted(index);
      list.current?.children[index]?.scrollIntoView({ block: 'nearest' });
    };

    useEffect(() => {
      if (!isOpen) return;
      list.current?.querySelector('.select__option--highlighted')?.scrollIntoView({ block: 'nearest' });
    }, [isOpen]);

    useEffect(() => {
      if (!isOpen) return;
      const closeFromOutside = (event: MouseEvent) => {
        // In a shadow tree, the event's target is no more than the host.
        if (event.composedPath().includes(root.current as Node)) return;
        setOpened(false);
        onClose?.();
      };
      document.addEventListener('mousedown', closeFromOutside);
      return () => document.removeEventListener('mousedown', closeFromOutside);
    }, [isOpen, onClose]);

    const shownValue = options[selected]?.value ?? '';
    useEffect(() => {
      const owner = field.current?.form;
      const first = options.find((option) => option.value === firstValue) ?? { value: '', label: placeholder };
      const followReset = (event: Event) => {
        // Whoever listens after this may keep the form as it is, or choose something else.
        setTimeout(() => {
          if (event.defaultPrevented || field.current?.options[0]?.value !== shownValue) return;
          if (first.value !== shownValue) onChange?.(first.value, first);
        });
      };
      owner?.addEventListener('reset', followReset);
      return () => owner?.removeEventListener('reset', followReset);
    });

    const keys: Record<string, () => void> = isOpen
      ? {
          Enter: () => (highlighted === NONE ? close() : choose(highlighted)),
          ' ': () => (highlighted === NONE ? close() : choose(highlighted)),
          ArrowDown: () => highlight(enabledAfter(highlighted, 1)),
          ArrowUp: () => highlight(enabledAfter(Math.max(highlighted, 0), -1)),
          Home: () => highlight(enabledAfter(NONE, 1)),
          End: () => highlight(enabledAfter(options.length, -1)),
          Escape: close,
        }
      : { Enter: open, ' ': open, ArrowDown: open, ArrowUp: open };

    const handleKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Tab' && isOpen) close();
      const action = keys[event.key];
      if (!action) return;
      event.preventDefault();
      // The key that opened the list and is still held chooses nothing from it.
      if (!event.repeat || event.key.startsWith('Arrow')) action();
    };

    const classes = [
      'select',
      isOpen && 'select--open',
      error && 'select--error',
      disabled && 'select--disabled',
      className,
    ];
    return (
      <div {...rest} ref={root} className={classes.filter(Boolean).join(' ')}>
        {label && (
          <label id={labelId} className="select__label" htmlFor={selectId}>
            {label}
          </label>
        )}
        <div className="select__control">
          {/* What the form knows of: it sends this field, and asks for it when it is required. */}
          <select
            ref={field}
            className="select__field"
            name={name}
            form={form}
            required={required}
            disabled={disabled}
            tabIndex={-1}
            aria-hidden="true"
            onFocus={() => trigger.current?.focus()}
          >
            {/* The only one, so that a reset can't part it from what is shown. */}
            <option value={shownValue} disabled={options[selected]?.disabled} />
          </select>
          <button
            ref={trigger}
            type="button"
            id={selectId}
            className="select__trigger"
            disabled={disabled}
            role="combobox"
            {...naming}
            aria-haspopup="listbox"
            aria-expanded={isOpen}
            aria-controls={listId}
            aria-activedescendant={isOpen && options[highlighted] ? optionId(highlighted) : undefined}
            aria-invalid={error ? 'true' : undefined}
            aria-required={required ? 'true' : undefined}
            aria-describedby={message ? messageId : undefined}
            onClick={(event) => {
              // Safari gives a clicked button no focus, and the keys would go elsewhere.
              event.currentTarget.focus();
              if (isOpen) close();
              else open();
            }}
            onKeyDown={handleKeyDown}
            // Firefox clicks a button when Space is released, whatever became of the press.
            onKeyUp={(event) => event.key === ' ' && event.preventDefault()}
          >
            <span className={`select__value${selected === NONE ? ' select__value--placeholder' : ''}`}>
              {options[selected]?.label ?? placeholder}
            </span>
            <span className="select__icon" aria-hidden="true">
              <svg
                viewBox="0 0 12 8"
                fill="none"
                stroke="currentColor"
                strokeWidth={2}
                strokeLinecap="round"
                strokeLinejoin="round"
              >
                <path d="M1.5 1.5L6 6.5l4.5-5" />
              </svg>
            </span>
          </button>
          {isOpen && (
            <ul
              ref={list}
              id={listId}
              className="select__dropdown"
              role="listbox"
              {...naming}
              // The trigger keeps the focus.
              onMouseDown={(event) => event.preventDefault()}
            >
              {options.map((option, index) => {
                const optionClasses = [
                  'select__option',
                  index === highlighted && 'select__option--highlighted',
                  index === selected && 'select__option--selected',
                  option.disabled && 'select__option--disabled',
                ];
                return (
                  <li
                    key={option.value}
                    id={optionId(index)}
                    className={optionClasses.filter(Boolean).join(' ')}
                    role="option"
                    aria-selected={index === selected}
                    aria-disabled={option.disabled ? 'true' : undefined}
                    onClick={() => choose(index)}
                    // Options also enter under a pointer that rests, when the keyboard scrolls the list.
                    onMouseMove={() => !option.disabled && setHighlighted(index)}
                  >
                    {option.label}
                  </li>
                );
              })}
            </ul>
          )}
        </div>
        {message && (
          <span id={messageId} className={`select__message select__message--${error ? 'error' : 'helper'}`}>
            {message}
          </span>
        )}
      </div>
    );
  },
);

Select.displayName = 'Select';
