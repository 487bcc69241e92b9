/*
 * Draws radio inputs, alone or in a fieldset that makes one choice of them. The group holds the
 * chosen value, or takes it from its owner, and hands it down by context together with the name,
 * the look and the error id. A radio compares its own value with the group's to know whether it is
 * checked, and reports a change back through the same context. Size, name and the state flags fall
 * back to the group's where a radio sets none. Without a group a radio is an ordinary input,
 * checked as its own props say.
 */
import './radio.css';
import { type ChangeEvent, type ComponentProps, createContext, type ReactNode, useContext } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { idList, useCleanId } from '../foundation/ids.ts';
import { isInvalid } from '../foundation/invalid.ts';
import { Label } from '../label/label.tsx';

type RadioSize = 'small' | 'medium' | 'large';

interface RadioGroupContextValue {
  name: string;
  value: string | undefined;
  size: RadioSize;
  inverted: boolean;
  disabled: boolean;
  required: boolean;
  invalid: boolean;
  errorId: string | undefined;
  choose: (value: string, event: ChangeEvent<HTMLInputElement>) => void;
}

/**
 * null means that no group is around, which a radio takes as the sign to stand alone.
 */
const RadioGroupContext = createContext<RadioGroupContextValue | null>(null);

export interface RadioGroupProps extends Omit<ComponentProps<'fieldset'>, 'defaultValue' | 'onChange'> {
  name?: string;
  value?: string;
  defaultValue?: string;
  onValueChange?: (value: string, event: ChangeEvent<HTMLInputElement>) => void;
  size?: RadioSize;
  orientation?: 'vertical' | 'horizontal';
  inverted?: boolean;
  required?: boolean;
  invalid?: boolean;
  legend?: ReactNode;
  /** Shown only while the group is invalid. */
  errorMessage?: ReactNode;
}

export function RadioGroup({
  name,
  value,
  defaultValue,
  onValueChange,
  size = 'medium',
  orientation = 'vertical',
  inverted = false,
  disabled = false,
  required = false,
  invalid = false,
  legend,
  errorMessage,
  className,
  children,
  ...rest
}: RadioGroupProps) {
  const id = useCleanId();
  // The state is undefined as long as nothing is chosen, but a radio without a value doesn't call
  // `choose`, so a change carries a string. The cast of the callback rests on that.
  const [chosen, choose] = useControlled<string | undefined, [ChangeEvent<HTMLInputElement>]>(
    value,
    defaultValue,
    onValueChange as (value: string | undefined, event: ChangeEvent<HTMLInputElement>) => void,
  );
  // Set only when the group is invalid and has a message. The same id decides whether the message
  // is drawn, so no description points at an element that isn't there.
  const errorId = invalid && errorMessage ? `${id}-error` : undefined;
  return (
    <RadioGroupContext
      // Radios without a shared name would be a tab stop each, and the arrow keys would not lead from one to the next.
      value={{ name: name ?? id, value: chosen, size, inverted, disabled, required, invalid, errorId, choose }}
    >
      <fieldset
        {...rest}
        disabled={disabled}
        className={memberClass(
          'radio-group',
          [orientation, size, inverted && 'inverted', invalid && 'invalid', disabled && 'disabled'],
          className,
        )}
        aria-describedby={idList(rest['aria-describedby'], errorId)}
        aria-invalid={invalid || undefined}
      >
        {legend && <legend className="radio-group__legend">{legend}</legend>}
        <div className="radio-group__options">{children}</div>
        {errorId && (
          <div className="radio-group__error" id={errorId}>
            {errorMessage}
          </div>
        )}
      </fieldset>
    </RadioGroupContext>
  );
}
RadioGroup.displayName = 'RadioGroup';

export interface RadioProps extends Omit<ComponentProps<'input'>, 'size' | 'type' | 'value'> {
  value?: string;
  size?: RadioSize;
  inverted?: boolean;
  invalid?: boolean;
}

export function Radio({
  size,
  inverted,
  disabled,
  required,
  invalid,
  name,
  value,
  checked,
  defaultChecked,
  onChange,
  className,
  children,
  ...rest
}: RadioProps) {
  const group = useContext(RadioGroupContext);
  const drawnSize = size ?? group?.size ?? 'medium';
  const dark = inverted ?? group?.inverted ?? false;
  const inert = disabled ?? group?.disabled ?? false;
  // In a group the group's flag is the fallback and the radio's own `aria-invalid` isn't asked;
  // alone, it is.
  const wrong = invalid ?? (group ? group.invalid : isInvalid(false, rest['aria-invalid']));
  // In a group the input is controlled from the start: a group without a choice gives false, not
  // undefined, so React doesn't see the input turn from uncontrolled to controlled on the first
  // choice. With the group at 'cosy', the radio 'cosy' gets true and 'dense' gets false.
  // `defaultChecked` counts only outside a group.
  const state = group
    ? { checked: checked ?? (value !== undefined && group.value === value) }
    : { checked, defaultChecked };
  return (
    <Label
      size={drawnSize}
      inverted={dark}
      className={memberClass(
        'radio',
        [drawnSize, dark && 'inverted', wrong && 'invalid', inert && 'disabled'],
        className,
      )}
    >
      <input
        {...rest}
        {...state}
        type="radio"
        className="radio__input"
        name={name ?? group?.name}
        value={value}
        required={required ?? group?.required}
        disabled={inert}
        aria-invalid={wrong || undefined}
        aria-describedby={idList(rest['aria-describedby'], wrong && group?.errorId)}
        aria-errormessage={rest['aria-errormessage'] ?? (wrong ? group?.errorId : undefined)}
        onChange={chainHandlers(onChange, (event) => {
          // Without a value there is nothing to report, and without a group nobody to tell; this
          // step then does nothing.
          if (event.target.checked && value !== undefined) group?.choose(value, event);
        })}
      />
      <span className="radio__control" aria-hidden="true">
        <span className="radio__indicator" />
      </span>
      <span className="radio__label">{children}</span>
    </Label>
  );
}
Radio.displayName = 'Radio';
