/*
 * Draws a labelled group of toggle buttons for options that are plain strings; the caller owns the
 * selection and changes it in onToggle.
 */
import { Check } from 'lucide-react';
import { useId } from 'react';
import { ToggleButton } from '../../kit/kit.ts';

export interface OptionChipsProps {
  label: string;
  options: readonly string[];
  selected: readonly string[];
  onToggle: (option: string) => void;
}

/**
 * An option's text is at once its React key, its label and the value reported, so the options must
 * differ from one another.
 */
export function OptionChips({ label, options, selected, onToggle }: OptionChipsProps) {
  const id = useId();
  return (
    <div className="onboarding-look__chips">
      <span id={id} className="onboarding-look__label">
        {label}
      </span>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset's legend can't stand beside what it names */}
      <div role="group" aria-labelledby={id} className="onboarding-look__options">
        {options.map((option) => {
          // Spreading false adds nothing, so an unselected chip gets no icon prop at all rather
          // than one set to undefined.
          const isSelected = selected.includes(option);
          return (
            <ToggleButton
              key={option}
              size="sm"
              className="onboarding-look__chip"
              pressed={isSelected}
              {...(isSelected && { icon: Check })}
              onPressedChange={() => onToggle(option)}
            >
              {option}
            </ToggleButton>
          );
        })}
      </div>
    </div>
  );
}
OptionChips.displayName = 'OptionChips';
