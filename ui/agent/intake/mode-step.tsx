/*
 * Shows the first choice of the intake as three buttons: something new, a change or a recipe. It
 * holds no state: the two counts decide which choices are open and what they say, and a click
 * hands the mode to the caller through onChoose. A choice whose precondition is not met stays
 * visible but disabled, with the reason as its tooltip.
 */
import { LayoutTemplate, Pencil, Plus } from 'lucide-react';
import { counted } from '../../../common/text/counted.ts';
import { Heading, Icon, type IconComponent, Logo } from '../../kit/kit.ts';
import type { IntakeMode } from '../intake-prompt.ts';

interface ModeStepProps {
  componentCount: number;
  recipeCount: number;
  disabled: boolean;
  onChoose: (mode: IntakeMode) => void;
}

export function ModeStep({ componentCount, recipeCount, disabled, onChoose }: ModeStepProps) {
  // Recipes can be changed too, so they count here but not in hasComponents: with 0 components and
  // 1 recipe the change is open while the recipe stays closed.
  const hasAny = componentCount + recipeCount > 0;
  const hasComponents = componentCount > 0;
  // Empty at zero, so a library with 3 components and no recipes names the components alone.
  const recipes = recipeCount > 0 ? ` or ${counted(recipeCount, 'recipe')}` : '';
  const choose = (mode: IntakeMode) => ({ disabled, onClick: () => onChoose(mode) });
  return (
    <div className="intake__step">
      <Logo mark="icon" surface="dark" aria-hidden="true" className="intake__logo" />
      <Heading level="h2" size="subsection" className="intake__title">
        What are we working on?
      </Heading>
      <div className="intake__choices">
        <Choice
          {...choose('new')}
          icon={Plus}
          title="Something new"
          description="Add a component the library does not have yet"
        />
        <Choice
          {...choose('change')}
          icon={Pencil}
          title="A change"
          description={
            hasAny ? `Update one of your ${counted(componentCount, 'component')}${recipes}` : 'Nothing built yet'
          }
          missing={hasAny ? undefined : 'Nothing to change yet'}
        />
        <Choice
          {...choose('recipe')}
          icon={LayoutTemplate}
          isWide
          title="A recipe"
          description={
            hasComponents
              ? 'Compose your components into a page, screen or flow — a Storybook example, not a new component'
              : 'Needs components to compose — build some first'
          }
          missing={hasComponents ? undefined : 'Build some components first'}
        />
      </div>
    </div>
  );
}

interface ChoiceProps {
  icon: IconComponent;
  title: string;
  description: string;
  /** What there has to be before it can be chosen. */
  missing?: string | undefined;
  isWide?: boolean;
  disabled: boolean;
  onClick: () => void;
}

/**
 * The text in missing does two jobs: it becomes the tooltip, and its mere presence disables the
 * button. An open choice therefore has to pass undefined; even an empty string would close it.
 */
function Choice({ icon, title, description, missing, isWide = false, disabled, onClick }: ChoiceProps) {
  return (
    <button
      type="button"
      className={`intake__choice ${isWide ? 'intake__choice--wide' : ''}`.trim()}
      title={missing}
      disabled={disabled || missing !== undefined}
      onClick={onClick}
    >
      <Icon icon={icon} className="intake__choice-icon" tone="primary" />
      <span className="intake__choice-title">{title}</span>
      <span className="intake__choice-desc">{description}</span>
    </button>
  );
}
