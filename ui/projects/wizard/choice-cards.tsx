/*
 * Draws options as cards, built on radio buttons where one may be chosen and on checkboxes where
 * several may. The caller holds the current choice: a card reports its value through a callback
 * and looks chosen once the caller passes the new choice back in. Both forms fill their cards with
 * CardContent and point at its label and description by id, through describedBy.
 */
import './choice-cards.css';
import { Check } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { Badge, Checkbox, Icon, Radio, RadioGroup } from '../../kit/kit.ts';
import type { Choice } from './wizard-choices.ts';

interface CardsProps<Value extends string> {
  label: string;
  options: readonly Choice<Value>[];
  columns: 2 | 3;
  /** Drawn above an option's words. */
  picture?: (value: Value) => ReactNode;
}

export interface SingleChoiceProps<Value extends string> extends CardsProps<Value> {
  value: Value;
  onSelect: (value: Value) => void;
}

/** Cards of which one is chosen: one tab stop, and the arrow keys choose. */
export function SingleChoice<Value extends string>(props: SingleChoiceProps<Value>) {
  const { label, options, columns, picture, value, onSelect } = props;
  // Prefixes the ids of this group's cards, so that two groups on a page with equal option values
  // don't clash.
  const id = useId();
  return (
    <RadioGroup
      className={`choice-cards choice-cards--${columns}`}
      aria-label={label}
      value={value}
      onValueChange={(next) => onSelect(next as Value)}
    >
      {options.map((option) => (
        <Radio key={option.value} value={option.value} className="choice-card" {...describedBy(id, option.value)}>
          <CardContent id={id} option={option} picture={picture?.(option.value)} />
        </Radio>
      ))}
    </RadioGroup>
  );
}

export interface MultiChoiceProps<Value extends string> extends CardsProps<Value> {
  selected: readonly Value[];
  /**
   * Gets the card's value whether it was on or off; the caller works out the new selection.
   */
  onToggle: (value: Value) => void;
}

/** Cards of which any number is chosen. */
export function MultiChoice<Value extends string>(props: MultiChoiceProps<Value>) {
  const { label, options, columns, picture, selected, onToggle } = props;
  const id = useId();
  return (
    <fieldset className={`choice-cards choice-cards--${columns}`} aria-label={label}>
      {options.map((option) => (
        <Checkbox
          key={option.value}
          className="choice-card"
          checked={selected.includes(option.value)}
          onChange={() => onToggle(option.value)}
          {...describedBy(id, option.value)}
        >
          <CardContent id={id} option={option} picture={picture?.(option.value)} />
        </Checkbox>
      ))}
    </fieldset>
  );
}

/**
 * The ids built here must match the ones CardContent puts on its spans. With id x and value css
 * they are x-css-label and x-css-description; change one side alone and the card loses its
 * accessible name.
 */
const describedBy = (id: string, value: string) => ({
  'aria-labelledby': `${id}-${value}-label`,
  'aria-describedby': `${id}-${value}-description`,
});

interface CardContentProps {
  id: string;
  option: Choice;
  picture: ReactNode;
}

/**
 * The picture and the check mark are hidden from assistive technology, and the badge stands
 * outside the label's span, so the card's name is the label alone.
 */
function CardContent({ id, option: { value, label, badge, description }, picture }: CardContentProps) {
  return (
    <>
      {picture && (
        <span className="choice-card__picture" aria-hidden="true">
          {picture}
        </span>
      )}
      <span className="choice-card__title">
        <span id={`${id}-${value}-label`}>{label}</span>
        {badge && (
          <Badge size="extra-small" variant="info">
            {badge}
          </Badge>
        )}
        <span className="choice-card__check" aria-hidden="true">
          <Icon icon={Check} size="small" strokeWidth={3} />
        </span>
      </span>
      <span id={`${id}-${value}-description`} className="choice-card__description">
        {description}
      </span>
    </>
  );
}
