/*
 * Gives the wizard's questions their common shell: a focusable section named by its heading, with
 * a lead text and the content below. SingleChoiceStep and MultiChoiceStep put a set of cards in
 * that shell and reuse the title as the name of the group.
 */
import { type ComponentProps, type ReactNode, useEffect, useId, useRef } from 'react';
import { Heading } from '../../kit/kit.ts';
import { MultiChoice, type MultiChoiceProps, SingleChoice, type SingleChoiceProps } from './choice-cards.tsx';

interface StepProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: string;
  subtitle: string;
  /** A field of the step takes the focus itself. */
  ownFocus?: boolean;
  children: ReactNode;
}

/** One question of the wizard. It takes the focus, so that a reader hears where it is and a paste arrives. */
export function Step({ title, subtitle, ownFocus = false, className = '', children, ...rest }: StepProps) {
  const id = useId();
  const section = useRef<HTMLElement>(null);
  // Runs on mount and when ownFocus changes. preventScroll keeps the focus from moving the page,
  // and the nearest .onboarding ancestor is then scrolled to the top, also when a field has taken
  // the focus.
  useEffect(() => {
    if (!ownFocus) section.current?.focus({ preventScroll: true });
    section.current?.closest('.onboarding')?.scrollTo(0, 0);
  }, [ownFocus]);
  // rest comes first so that a caller can't override the ref, tabIndex or label. A tabIndex of -1
  // lets focus() work without adding a tab stop.
  return (
    <section
      {...rest}
      ref={section}
      className={`onboarding__step ${className}`.trim()}
      tabIndex={-1}
      aria-labelledby={id}
    >
      <Heading level="h1" size="section" id={id}>
        {title}
      </Heading>
      <p className="onboarding__lead">{subtitle}</p>
      {children}
    </section>
  );
}

type Words = Pick<StepProps, 'title' | 'subtitle'>;

export function SingleChoiceStep<Value extends string>({
  title,
  subtitle,
  ...choice
}: Words & Omit<SingleChoiceProps<Value>, 'label' | 'columns'>) {
  return (
    <Step title={title} subtitle={subtitle}>
      <SingleChoice {...choice} label={title} columns={2} />
    </Step>
  );
}
SingleChoiceStep.displayName = 'SingleChoiceStep';

export function MultiChoiceStep<Value extends string>({
  title,
  subtitle,
  ...choice
}: Words & Omit<MultiChoiceProps<Value>, 'label' | 'columns'>) {
  return (
    <Step title={title} subtitle={subtitle}>
      <MultiChoice {...choice} label={title} columns={2} />
    </Step>
  );
}
MultiChoiceStep.displayName = 'MultiChoiceStep';
