/*
 * Renders a textarea in a span, with an optional character counter and an optional height that
 * follows the text. The length of the text comes from `value` when the caller controls the field,
 * and otherwise from state that `change` updates; counter and height both depend on it. Two layout
 * effects call `fitHeight`, one after renders that changed the text or its look, the other when
 * the element gets a new width. Both reach the element through the ref shared with the caller.
 */
import './text-area.css';
import { type ChangeEvent, type ComponentProps, useId, useLayoutEffect, useState } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { idList } from '../foundation/ids.ts';
import { isInvalid } from '../foundation/invalid.ts';
import { useSharedRef } from '../foundation/refs.ts';

export interface TextAreaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'defaultValue'> {
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  invalid?: boolean;
  resize?: 'vertical' | 'both' | 'none';
  autoGrow?: boolean;
  showCharacterCount?: boolean;
  value?: string;
  defaultValue?: string;
}

export function TextArea({
  size = 'medium',
  inverted = false,
  invalid,
  readOnly = false,
  resize = 'vertical',
  autoGrow = false,
  showCharacterCount = false,
  rows = 4,
  value,
  defaultValue,
  maxLength,
  onChange,
  className,
  ref,
  ...rest
}: TextAreaProps) {
  const wrong = isInvalid(invalid, rest['aria-invalid']);
  const [field, attachField] = useSharedRef(ref);
  const [typed, setTyped] = useState((value ?? defaultValue ?? '').length);
  const count = value === undefined ? typed : value.length;
  const counterId = useId();

  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them changes how high the text stands.
  useLayoutEffect(() => {
    // Fitting in a layout effect happens before the browser paints, so the new text isn't shown at
    // the old height first.
    if (autoGrow && field.current) fitHeight(field.current);
  }, [field, autoGrow, value, count, rows, size]);

  // Another width breaks the text anew, and a field that was hidden had no height to take.
  useLayoutEffect(() => {
    const element = field.current;
    if (!element || !autoGrow) return;
    let width = element.clientWidth;
    let frame = 0;
    const observer = new ResizeObserver(() => {
      // The observer also reports once when it starts, and again after every height that
      // `fitHeight` sets. Only a different width goes on from here, or fitting would keep setting
      // off itself.
      if (element.clientWidth === width) return;
      width = element.clientWidth;
      // A new height within the observer's own turn would be reported as an error of the page.
      frame = requestAnimationFrame(() => fitHeight(element));
    });
    observer.observe(element);
    // A frame still waiting would resize the element after the effect has ended. Cancelling 0, or
    // a frame that has already run, does nothing.
    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame);
    };
  }, [field, autoGrow]);

  const change = (event: ChangeEvent<HTMLTextAreaElement>) => {
    setTyped(event.currentTarget.value.length);
    onChange?.(event);
  };

  return (
    <span className={memberClass('text-area-field', [inverted && 'inverted'])}>
      <textarea
        {...rest}
        ref={attachField}
        className={memberClass(
          'text-area',
          [
            size,
            inverted && 'inverted',
            wrong && 'invalid',
            readOnly && 'read-only',
            `resize-${autoGrow ? 'none' : resize}`,
            autoGrow && 'auto-grow',
          ],
          className,
        )}
        readOnly={readOnly}
        rows={rows}
        value={value}
        defaultValue={defaultValue}
        maxLength={maxLength}
        onChange={change}
        aria-invalid={wrong || undefined}
        aria-describedby={idList(rest['aria-describedby'], showCharacterCount && counterId)}
      />
      {showCharacterCount && (
        <output id={counterId} className="text-area-field__count" aria-live="off">
          {maxLength === undefined ? count : `${count} / ${maxLength}`}
        </output>
      )}
    </span>
  );
}
TextArea.displayName = 'TextArea';

function fitHeight(field: HTMLTextAreaElement) {
  const wrapper = field.parentElement as HTMLElement;
  // Holds the room while the field is measured: a page that got shorter for a moment would scroll away from the cursor.
  wrapper.style.minHeight = `${wrapper.offsetHeight}px`;
  // `scrollHeight` is never less than the height the element has, so with the old one in place the
  // field could grow but not shrink.
  field.style.height = 'auto';
  // `scrollHeight` counts the padding but not the borders. With 1px above and below and a
  // `scrollHeight` of 80, the height becomes 82px.
  const borders = field.offsetHeight - field.clientHeight;
  field.style.height = `${field.scrollHeight + borders}px`;
  wrapper.style.minHeight = '';
}
