/**
 * The framework-neutral description of a component, one for all platforms. People and the agent write it as YAML by
 * hand: readers take each key only when it has the expected shape, and leave all others in the file.
 */
export const SPEC_FORMAT_VERSION = 1;

export type SpecStatus = 'draft' | 'experimental' | 'stable' | 'deprecated';

/** The keys in the order in which they are written. */
export interface ComponentSpec {
  /** 1 when absent. Rises only when the format itself breaks. */
  specVersion?: number;
  /** In PascalCase. */
  name: string;
  status?: SpecStatus;
  description: string;
  /** What the component is for, to someone who never saw how it came about. */
  intent: string;
  usage?: { do?: string[]; avoid?: (string | AvoidedUse)[] };
  decisions?: SpecDecision[];
  composition?: { uses?: ComposedComponent[] };
  api?: { props?: SpecProp[]; events?: SpecEvent[] };
  structure?: { regions?: SpecRegion[]; layout?: Record<string, unknown> };
  behaviour?: { states?: string[]; interactions?: SpecInteraction[] };
  keyboard?: KeyBinding[];
  accessibility?: SpecAccessibility;
}

/** A composition of components that only Storybook shows. */
export interface RecipeSpec {
  specVersion?: number;
  name: string;
  type: 'recipe';
  exported: false;
  status?: SpecStatus;
  description: string;
  intent: string;
  components: string[];
  scenarios?: { name: string; description: string }[];
  decisions?: SpecDecision[];
}

export interface AvoidedUse {
  situation: string;
  /** The better component. */
  instead?: string;
  why?: string;
}

export interface SpecDecision {
  decision: string;
  rationale: string;
}

export interface ComposedComponent {
  name: string;
  usage?: string;
  props?: Record<string, unknown>;
  /** A component that leaves it out gets only a warning. */
  optional?: boolean;
}

export interface SpecProp {
  name: string;
  type: 'string' | 'number' | 'boolean' | 'array' | 'object';
  description: string;
  format?: string;
  enum?: unknown[];
  default?: unknown;
  required?: boolean;
  items?: Record<string, unknown>;
}

export interface SpecEvent {
  name: string;
  description: string;
  payload?: Record<string, unknown>;
}

export interface SpecRegion {
  name: string;
  /** Alternatives are separated by a bar. */
  element?: string;
  contains?: string[];
  slot?: boolean;
  description?: string;
}

export interface SpecInteraction {
  trigger: string;
  guard?: string;
  effect: { state?: string; emit?: string; update?: Record<string, string> };
}

export interface KeyBinding {
  key: string;
  action: string;
  context?: string;
}

export interface SpecAccessibility {
  aria?: { element: string; role?: string; attributes?: string | Record<string, unknown>; rationale?: string }[];
  focus?: string[];
  announcements?: { trigger: string; message: string; politeness?: 'polite' | 'assertive' }[];
  reducedMotion?: string;
  contrast?: string;
  notes?: string[];
}

export const COMPONENT_SPEC_ENDING = '.spec.yaml';

/** In the project's `specs` folder. */
export function componentSpecFile(name: string): string {
  return `${name.toLowerCase()}${COMPONENT_SPEC_ENDING}`;
}

/** In the `recipes` folder of the project's `specs` folder. */
export function recipeSpecFile(name: string): string {
  return `${name.toLowerCase()}.recipe.yaml`;
}
