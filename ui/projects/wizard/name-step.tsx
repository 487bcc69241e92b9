/*
 * Asks for the project's name and the prefix of its CSS variables, and judges both while they are
 * typed. The wizard's draft holds the values, and their validity is worked out from it on each
 * render, so there is no separate error state to keep in step. The result picks the hint's text
 * and class and marks the field invalid. Enter in either field calls goOn.
 */
import { type KeyboardEvent, useId } from 'react';
import { Label, TextInput } from '../../kit/kit.ts';
import { projectNameProblem } from './project-name.ts';
import { Step } from './step.tsx';
import type { Wizard } from './use-wizard.ts';
import { isValidCssPrefix, withName, withPrefix } from './wizard-draft.ts';

export function NameStep({ wizard: { draft, change, goOn } }: { wizard: Wizard }) {
  const id = useId();
  const { name, options } = draft;
  // projectNameProblem has a message for a blank name too, but an untouched field shouldn't greet
  // the user with an error. So a name of spaces gives null and the friendly hint, while 'a/b'
  // gives the message about invalid characters.
  const problem = name.trim() ? projectNameProblem(name) : null;
  const isPrefixValid = isValidCssPrefix(options.cssPrefix);
  // While an input method is composing, for Japanese say, Enter accepts the characters and must
  // not leave the step.
  const goOnWithEnter = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) goOn();
  };
  return (
    <Step
      ownFocus
      title="Create a design system"
      subtitle="A few quick choices — framework, styling, and a starting set of tokens — and you'll be generating components in a couple of minutes."
    >
      <div className="onboarding__field">
        <Label size="small" htmlFor={`${id}-name`}>
          What should we call your design system?
        </Label>
        <TextInput
          id={`${id}-name`}
          size="small"
          autoFocus
          autoComplete="off"
          placeholder="my-design-system"
          value={name}
          invalid={problem !== null}
          aria-describedby={`${id}-name-hint`}
          onChange={(event) => change(withName, event.target.value)}
          onKeyDown={goOnWithEnter}
        />
        <p id={`${id}-name-hint`} className={hintClass(problem !== null)}>
          {problem ?? "A friendly name. You'll choose where to save the project at the end."}
        </p>
      </div>
      <div className="onboarding__field">
        <Label size="small" htmlFor={`${id}-prefix`}>
          CSS variable prefix
        </Label>
        <TextInput
          id={`${id}-prefix`}
          className="onboarding__code-input"
          size="small"
          autoComplete="off"
          spellCheck={false}
          placeholder="ds"
          value={options.cssPrefix}
          invalid={!isPrefixValid}
          aria-describedby={`${id}-prefix-hint`}
          onChange={(event) => change(withPrefix, event.target.value)}
          onKeyDown={goOnWithEnter}
        />
        <p id={`${id}-prefix-hint`} className={hintClass(!isPrefixValid)}>
          {prefixHint(options.cssPrefix, isPrefixValid)}
        </p>
      </div>
    </Step>
  );
}
NameStep.displayName = 'NameStep';

/**
 * trim drops the space that is left at the end when there is no problem.
 */
const hintClass = (isProblem: boolean) => `onboarding__hint ${isProblem ? 'onboarding__hint--problem' : ''}`.trim();

/**
 * The empty prefix needs its own text: the last one would turn it into '---color-primary' and
 * promise that nothing collides. With 'acme' that text shows '--acme-color-primary'.
 */
function prefixHint(prefix: string, isValid: boolean) {
  if (!isValid) return 'Use lowercase letters, digits, and dashes, starting with a letter — e.g. "acme" or "acme-ds".';
  if (!prefix) {
    return (
      <>
        No prefix: tokens become variables like <code>--color-primary</code>, which can collide with other stylesheets
        in apps that use your system.
      </>
    );
  }
  return (
    <>
      Design tokens become CSS variables like <code>--{prefix}-color-primary</code>, so they never collide with other
      stylesheets in an app that uses your system.
    </>
  );
}
