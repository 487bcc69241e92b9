/** The request that the intake's answers add up to. */
import { ADDITION } from '../../common/agent/own-words.ts';
import type { DesignMdFile } from '../inspiration/design-md.ts';
import { designMdReferencePrompt } from '../inspiration/design-md-prompts.ts';
import type { Artifact } from '../workspace/artifact.ts';
import type { QuestionnaireRequest, QuestionnaireValue } from './tools/questions.ts';

/**
 * 'recipe' creates a recipe; changing one is 'change' with `artifactKind: 'recipe'`.
 */
export type IntakeMode = 'new' | 'change' | 'recipe';

/** The kinds of change that are offered for what is there already. */
export const CHANGE_FOCUS_OPTIONS = [
  { value: 'appearance', label: 'Appearance', hint: 'How it looks — colour, spacing, shape, type' },
  { value: 'variant', label: 'Add a new variant', hint: 'Another version of it for a case it does not cover' },
  { value: 'other', label: 'Something else', hint: 'Behaviour, accessibility, structure — tell us below' },
] as const;

/**
 * Whatever is missing or blank leaves its part out of the request.
 */
export interface IntakeAnswers {
  /** The kind of what is changed. */
  artifactKind?: Artifact['artifactKind'];
  /** A value of `CHANGE_FOCUS_OPTIONS`. */
  focus?: string | null;
  /** The designer's own words. */
  detail?: string;
  questionnaire?: QuestionnaireRequest | null;
  /**
   * Keyed by the id of the field. Null means that the questionnaire was skipped, which leaves room
   * for the agent to ask.
   */
  answers?: Record<string, QuestionnaireValue> | null;
  why?: string;
  /** The name of the Figma node that shows how it has to look. */
  figmaSelection?: string | null;
  imageCount?: number;
  designMd?: DesignMdFile | null;
}

/**
 * Tells first what is wanted and then, behind `ADDITION`, what the agent has to do with it. The
 * order of the pushes is the order of the text; the '' entries become the blank lines between the
 * parts.
 */
export function buildIntakePrompt(mode: IntakeMode, name: string, answers: IntakeAnswers): string {
  const { focus, detail = '', why = '', figmaSelection, imageCount = 0, designMd } = answers;
  const given = answeredLines(answers);
  const lines = openingOf(mode, name, answers);
  if (focus) lines.push('', `What they want to change: ${focusLabel(focus)}`);
  // No blank line before it: the words belong to the focus above or, without one, to the opening.
  if (detail.trim()) lines.push(`In their words: ${detail.trim()}`);
  if (figmaSelection) lines.push('', ...figmaLines(figmaSelection));
  if (imageCount === 1) {
    lines.push('', 'The user attached a reference image. Treat it as the design reference for appearance.');
  } else if (imageCount > 1) {
    lines.push(
      '',
      `The user attached ${imageCount} reference images. Treat them as the design reference for appearance.`,
    );
  }
  if (designMd) lines.push('', designMdReferencePrompt(designMd.fileName, designMd.text));
  if (given.length > 0) lines.push('', 'They answered:', ...given);
  // Collected apart from the lines, because they go behind `ADDITION`.
  const instructions: string[] = [];
  if (why.trim()) {
    lines.push('', `Why they want this: ${why.trim()}`);
    instructions.push(RECORD_WHY);
  }
  // A Figma selection takes precedence, as its closing rules out the questionnaire too and says
  // where the choices come from instead. The designer's own words alone lead to neither, so the
  // agent may still ask.
  if (figmaSelection) instructions.push(figmaClosing(mode));
  else if (given.length > 0 || focus) instructions.push(FILLED_IN);
  // Without instructions the request ends with its last line and `ADDITION` is left out as well.
  return lines.join('\n') + (instructions.length > 0 ? `\n${ADDITION}${instructions.join('\n\n')}` : '');
}

/** The intake's answers as the designer has said them, for the conversation. */
export function intakeWords(
  mode: IntakeMode,
  name: string,
  { artifactKind, focus, detail = '', why = '' }: IntakeAnswers,
) {
  // Takes only the first line, which drops the agent's instructions for a recipe. The Figma
  // selection isn't passed on, so a new component is called by its name here.
  const [opening] = openingOf(mode, name, { artifactKind });
  // A change of the Checkout component with the focus 'variant' begins "Change the Checkout
  // component. Add a new variant."
  return [focus ? `${opening} ${focusLabel(focus)}.` : opening, detail.trim(), why.trim()].filter(Boolean).join('\n\n');
}

const RECORD_WHY =
  'Record why they want this in the spec, as the rationale behind the decision. It is not a build instruction.';
const FILLED_IN =
  'These answers come from an intake that the user has filled in already: do not call present_questionnaire.';

function openingOf(mode: IntakeMode, name: string, { artifactKind, figmaSelection }: IntakeAnswers): string[] {
  const fromFigma = figmaSelection ? ` from the user's current Figma selection ("${figmaSelection}")` : '';
  switch (mode) {
    case 'new':
      // With a Figma selection the given name isn't mentioned, unlike for a recipe, which has
      // both.
      return [fromFigma ? `Create a component${fromFigma}.` : `Create a ${name} component.`];
    case 'recipe':
      return [
        `Create a recipe named ${name}${fromFigma}.`,
        'This is a recipe, not a component: a Storybook-only composition of the existing components. Write it with write_recipe, not with update_spec and write_component.',
      ];
    case 'change':
      return [`Change the ${name} ${artifactKind === 'recipe' ? 'recipe' : 'component'}.`];
  }
}

/**
 * A focus that isn't among the options is shown as it is.
 */
export function focusLabel(focus: string): string {
  return CHANGE_FOCUS_OPTIONS.find(({ value }) => value === focus)?.label ?? focus;
}

const figmaLines = (node: string) => [
  `Design reference: the user's current Figma selection ("${node}").`,
  "Read it with extract_figma_design without a URL (it reads the user's current selection through the connected Figma plugin) and take a figma_screenshot of it.",
  'The Figma design is the source of truth for appearance.',
];

/**
 * A recipe records its choices in its YAML, a component in its spec, so the mode decides which one
 * is named.
 */
function figmaClosing(mode: IntakeMode): string {
  return mode === 'recipe'
    ? "Do not call present_questionnaire: derive the layout, the sections and the sample content from the Figma selection, and record each choice in the recipe YAML's decisions."
    : "Do not call present_questionnaire: derive the structure, the variants and the states from the Figma selection. Pick sensible defaults for behaviour, keyboard interaction and accessibility, and record each default in the spec's decisions.";
}

/**
 * One line for each field that was answered, in the order of the questionnaire. Answers to ids
 * that it doesn't have are ignored.
 */
function answeredLines({ questionnaire, answers }: IntakeAnswers): string[] {
  const fields = answers ? (questionnaire?.sections.flatMap((section) => section.fields) ?? []) : [];
  return fields.flatMap(({ id, label, options = [] }) => {
    // The values are the questionnaire's own, and whoever reads this doesn't see its options.
    const worded = (value: string) => options.find((option) => option.value === value)?.label ?? value;
    const answer = answers?.[id];
    // The entries of a multiple choice are worded one by one; a boolean has no options and goes
    // through as it is.
    const value = formatAnswer(Array.isArray(answer) ? answer.map(worded) : isText(answer) ? worded(answer) : answer);
    // An empty text drops the field. A boolean false has become "no" by now and stays.
    return value ? `- ${label} ${value}` : [];
  });
}

const isText = (answer: unknown) => typeof answer === 'string';

/**
 * ['Small', 'Large'] becomes "Small, Large". An empty list, blank text, null and undefined all
 * become '', which callers can take for no answer.
 */
export function formatAnswer(answer: QuestionnaireValue | undefined): string {
  // Has to come first: `false ?? ''` would stay false, which has no `trim`.
  if (typeof answer === 'boolean') return answer ? 'yes' : 'no';
  return (Array.isArray(answer) ? answer.join(', ') : (answer ?? '')).trim();
}
