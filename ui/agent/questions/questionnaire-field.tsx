/*
 * Draws one question of a questionnaire and reports each change as the complete new value of that
 * question. It keeps no answer itself: the value comes in from the form, and `onChange` sends the
 * next one back there. The type of the field picks the control, and whatever isn't boolean, text
 * or single select ends as a group of checkboxes.
 */
import { useId } from 'react';
import { Checkbox, Radio, RadioGroup, TextArea } from '../../kit/kit.ts';
import type { QuestionnaireField, QuestionnaireValue } from '../tools/questions.ts';

export interface FieldProps {
  field: QuestionnaireField;
  /**
   * Undefined while the form has no answer under this field's id; each control then shows itself
   * empty.
   */
  value: QuestionnaireValue | undefined;
  onChange: (value: QuestionnaireValue) => void;
}

/** One question, with the control that its kind of answer asks for. */
export function Field({ field, value, onChange }: FieldProps) {
  const { type, label, description, options = [] } = field;
  const id = useId();
  // Without a description there is no id, so that `aria-describedby` is left out instead of
  // pointing at an element that isn't there.
  const helpId = description ? `${id}-help` : undefined;
  const help = description && (
    <p className="questionnaire__help" id={helpId}>
      {description}
    </p>
  );
  // Strictly `true` ticks the box, so a string or a missing value leaves it clear.
  if (type === 'boolean') {
    return (
      <div className="questionnaire__field">
        <Checkbox
          size="small"
          checked={value === true}
          aria-describedby={helpId}
          onChange={(event) => onChange(event.currentTarget.checked)}
        >
          <span className="questionnaire__label">{label}</span>
        </Checkbox>
        {help}
      </div>
    );
  }
  if (type === 'text') {
    return (
      <div className="questionnaire__field">
        <label className="questionnaire__label" htmlFor={id}>
          {label}
        </label>
        {help}
        <TextArea
          id={id}
          size="small"
          rows={1}
          autoGrow
          aria-describedby={helpId}
          value={String(value ?? '')}
          onChange={(event) => onChange(event.currentTarget.value)}
        />
      </div>
    );
  }
  // For the two kinds that have several controls: it names the group, while each option brings its
  // own label.
  const legend = <span className="questionnaire__label">{label}</span>;
  if (type === 'single_select') {
    // A missing value becomes the empty string, which leaves all radios clear unless an option has
    // just that value.
    return (
      <div className="questionnaire__field">
        <RadioGroup
          className="questionnaire__radios"
          size="small"
          legend={legend}
          aria-describedby={helpId}
          value={String(value ?? '')}
          onValueChange={onChange}
        >
          {help}
          {options.map((option) => (
            <Radio key={option.value} className="questionnaire__radio" value={option.value}>
              {option.label}
            </Radio>
          ))}
        </RadioGroup>
      </div>
    );
  }
  // Each change passes on a new list and leaves this one alone, as it belongs to the form's state.
  // Ticking appends, so the order is that of the clicks: from `['small']`, ticking `large` gives
  // `['small', 'large']`, and clearing `small` then leaves `['large']`.
  const chosen = Array.isArray(value) ? value : [];
  return (
    <fieldset className="questionnaire__field questionnaire__checkboxes" aria-describedby={helpId}>
      <legend>{legend}</legend>
      {help}
      {options.map((option) => (
        <Checkbox
          key={option.value}
          size="small"
          checked={chosen.includes(option.value)}
          onChange={(event) =>
            onChange(
              event.currentTarget.checked
                ? [...chosen, option.value]
                : chosen.filter((other) => other !== option.value),
            )
          }
        >
          {option.label}
        </Checkbox>
      ))}
    </fieldset>
  );
}
