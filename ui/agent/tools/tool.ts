import type { ImageBlock, TextBlock, ToolDefinition, ToolResultBlock } from '../../../common/agent/model-messages.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import type { ToolServices } from './services.ts';
import type { ToolCallbacks } from './tool-callbacks.ts';
import { type InputOf, objectSchema, type Properties, readInput, refuseInput } from './tool-input.ts';

export type ToolContent = ToolResultBlock['content'];

/** What the model hears of a call. */
export interface ToolOutcome {
  content: ToolContent;
  is_error?: boolean;
}

export interface ToolContext {
  services: ToolServices;
  callbacks: ToolCallbacks;
}

/** What a tool counts as, for whoever chooses, runs or shows tools. */
export interface ToolTraits {
  /** What the studio says while a call is under way, in a designer's words. */
  doing: string;
  /** Changes files of the project. */
  writes?: true;
  /** The group in `features.disabled` of a `platform.yml` that takes the tool away. */
  feature?: ToolFeature;
  /** Where a component of another framework would only seem faulty. */
  frameworks?: readonly string[];
  /** Works through Figma's own tool server alone. The other Figma tools also reach a paired plugin. */
  needsFigmaAccount?: true;
  /** Where the input names what the call edits; the first that is there counts. */
  edits?: readonly string[];
  /** Shows the model what has really come of its edits. */
  verifies?: true;
  /** Changes nothing and asks nobody, so that several may run at once. */
  runsBesideOthers?: true;
  /** Belongs to a first look around the project. */
  explores?: true;
  /** Is all that a run which only makes tokens needs. */
  makesTokens?: true;
}

export type ToolFeature =
  'token-management' | 'composition-validation' | 'scaffold' | 'git' | 'visual-testing' | 'scripts';

/** "generation" makes something new, "iteration" changes what is in hand. */
export type RunKind = 'generation' | 'iteration';

export interface Tool extends ToolTraits {
  definition: ToolDefinition;
  call(input: Readonly<Record<string, unknown>>, context: ToolContext): Promise<ToolOutcome>;
}

interface ToolSource<Input extends Properties> extends ToolTraits {
  name: string;
  /** All that the model learns of the tool. */
  description: string;
  input: Input;
  /** Stands before the sentence of whatever failed. Without it the failure is the caller's. */
  failure?: string;
  run(input: InputOf<Input>, context: ToolContext): Promise<ToolContent | ToolOutcome> | ToolContent | ToolOutcome;
}

export function tool<Input extends Properties>(source: ToolSource<Input>): Tool {
  const { name, description, input: members, failure, run, ...traits } = source;
  return {
    ...traits,
    definition: { name, description, input_schema: objectSchema(members) },
    async call(sent, context) {
      const input = readInput(members, sent);
      const refusal = refuseInput(members, input);
      if (refusal) return refused(`Error: ${refusal}`);
      try {
        const answer = await run(input as InputOf<Input>, context);
        return typeof answer === 'string' || Array.isArray(answer) ? { content: answer } : answer;
      } catch (reason) {
        if (failure === undefined) throw reason;
        return failedOutcome(failure, reason);
      }
    },
  };
}

export function refused(content: string): ToolOutcome {
  return { content, is_error: true };
}

/** Thrown by what several tools share: its message is the whole answer. */
export class Refusal extends Error {}

export function failedOutcome(failure: string, reason: unknown): ToolOutcome {
  return refused(reason instanceof Refusal ? reason.message : failure + failureText(reason));
}

export function textBlock(text: string): TextBlock {
  return { type: 'text', text };
}

export function imageBlock(data: string, mediaType = 'image/png'): ImageBlock {
  return { type: 'image', source: { type: 'base64', media_type: mediaType, data } };
}
