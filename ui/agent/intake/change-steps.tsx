/*
 * Holds the two steps that only a change goes through: picking the artifact, and saying what about
 * it shall change. `ArtifactStep` keeps just its search text and reports the choice through
 * `onChoose`. `FocusStep` has no state of its own: it reads from and writes to the store of the
 * intake, so the entries are still there when the designer comes back to it, and `onNext` needs no
 * arguments.
 */
import { type FormEvent, useState } from 'react';
import { Button, Checkbox, Heading, TextArea, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { CHANGE_FOCUS_OPTIONS } from '../intake-prompt.ts';
import type { ArtifactKind, Intake } from './intake-model.ts';

interface ArtifactStepProps {
  components: readonly string[];
  recipes: readonly string[];
  disabled: boolean;
  onChoose: (name: string, kind: ArtifactKind) => void;
}

/** More than one takes in at a glance. */
const MANY = 12;

export function ArtifactStep({ components, recipes, disabled, onChoose }: ArtifactStepProps) {
  const [search, setSearch] = useState('');
  const hasRecipes = recipes.length > 0;
  // Components and recipes count together: 8 and 4 are shown without a search field, 8 and 5 with
  // one.
  const isMany = components.length + recipes.length > MANY;
  // Without the field there is no needle either. Should the list shrink to 12 or fewer while a
  // text is still entered, all names show again and not a filtered list that nobody could reset.
  const needle = isMany ? search.trim().toLowerCase() : '';
  // Every name includes an empty needle, so without a search nothing is left out. `toSorted` makes
  // a new array and leaves the props as they are.
  const found = (names: readonly string[]) =>
    names.filter((name) => name.toLowerCase().includes(needle)).toSorted((one, other) => one.localeCompare(other));
  const [foundComponents, foundRecipes] = [found(components), found(recipes)];
  // Enter in the search field submits the form, and without `preventDefault` the browser would
  // load the page anew. A component goes before a recipe, as in the list, so Enter takes the first
  // name on screen.
  const chooseFirst = (event: FormEvent) => {
    event.preventDefault();
    const [component] = foundComponents;
    const [recipe] = foundRecipes;
    // The needle is checked too: with an empty field both lists are full, and Enter would choose a
    // name that nobody searched for.
    if (needle && component) onChoose(component, 'component');
    else if (needle && recipe) onChoose(recipe, 'recipe');
  };
  // A label is needed only to tell two groups apart, so it is missing when there are no recipes,
  // and also when the search leaves its group empty.
  const group = (names: readonly string[], kind: ArtifactKind, label: string) => (
    <>
      {hasRecipes && names.length > 0 && <h3 className="intake__group-label">{label}</h3>}
      <div className="intake__components">
        {names.map((name) => (
          <button
            key={name}
            type="button"
            className="intake__component"
            disabled={disabled}
            onClick={() => onChoose(name, kind)}
          >
            {name}
          </button>
        ))}
      </div>
    </>
  );
  return (
    <div className="intake__step">
      <Heading level="h2" size="subsection" className="intake__title">
        {hasRecipes ? 'Which one?' : 'Which component?'}
      </Heading>
      <p className="intake__lede">Pick the one you want to change.</p>
      {isMany && (
        <form onSubmit={chooseFirst}>
          <TextInput
            type="search"
            size="small"
            autoFocus
            autoComplete="off"
            aria-label="Find what to change"
            placeholder="Find by name…"
            value={search}
            onChange={(event) => setSearch(event.currentTarget.value)}
          />
        </form>
      )}
      {group(foundComponents, 'component', 'Components')}
      {hasRecipes && group(foundRecipes, 'recipe', 'Recipes')}
      {foundComponents.length + foundRecipes.length === 0 && (
        <p className="intake__lede" role="status">
          {`Nothing matches “${search.trim()}”.`}
        </p>
      )}
    </div>
  );
}

interface FocusStepProps {
  intake: Intake;
  /** The name of what is selected in Figma. */
  figmaNode: string | undefined;
  disabled: boolean;
  onNext: () => void;
}

export function FocusStep({ intake, figmaNode, disabled, onNext }: FocusStepProps) {
  const focus = useStore(intake.state, (now) => now.focus);
  const detail = useStore(intake.state, (now) => now.detail);
  const reference = useStore(intake.state, (now) => now.figmaSelection);
  // A selection that was ticked stays, whatever is selected in Figma later: with `Frame 1` ticked
  // and `Frame 2` selected now, the checkbox still names `Frame 1`. Unticked, it follows the
  // current selection, and it disappears when there is none.
  const node = reference ?? figmaNode;
  // A focus is needed, and for `other` also a text that is more than spaces, since that choice
  // alone doesn't say what to change. For the rest the text is optional.
  const isReady = focus !== null && (focus !== 'other' || detail.trim() !== '');
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (isReady) onNext();
  };
  return (
    <form className="intake__step intake__step--form" onSubmit={submit}>
      <Heading level="h2" size="subsection" className="intake__title">
        What do you want to change?
      </Heading>
      <div className="intake__focus">
        {CHANGE_FOCUS_OPTIONS.map(({ value, label, hint }) => (
          <button
            key={value}
            type="button"
            className={`intake__focus-option ${focus === value ? 'intake__focus-option--selected' : ''}`.trim()}
            aria-pressed={focus === value}
            disabled={disabled}
            onClick={() => intake.state.set({ focus: value })}
          >
            <span className="intake__focus-label">{label}</span>
            <span className="intake__focus-hint">{hint}</span>
          </button>
        ))}
      </div>
      <TextArea
        size="small"
        rows={2}
        placeholder={focus === 'other' ? 'What would you like changed?' : 'Anything specific? (optional)'}
        aria-label="What would you like changed?"
        disabled={disabled}
        value={detail}
        onChange={(event) => intake.state.set({ detail: event.currentTarget.value })}
      />
      {node && (
        <Checkbox
          className="intake__figma-ref"
          size="small"
          checked={reference !== null}
          disabled={disabled || (reference === null && !figmaNode)}
          onChange={(event) => intake.state.set({ figmaSelection: event.currentTarget.checked ? node : null })}
        >
          {`Use my Figma selection (“${node}”) as the design reference`}
        </Checkbox>
      )}
      <div className="intake__actions">
        <Button type="submit" size="small" disabled={disabled || !isReady}>
          Next
        </Button>
      </div>
    </form>
  );
}
