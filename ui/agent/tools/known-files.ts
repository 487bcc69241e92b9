import { specSpelling } from '../../../common/components/component-spec.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { Refusal, type ToolContext } from './tool.ts';

type Remembering = Pick<ToolContext, 'callbacks'>;

export type KnownThing = readonly [kind: 'component' | 'recipe' | 'spec' | 'token layer' | 'file', name: string];

/** Undefined for what the model never saw. */
export function knownOf({ callbacks }: Remembering, thing: KnownThing): unknown {
  return callbacks.known?.get(keyOf(thing));
}

/** Without content, it isn't there any more. */
export function remember({ callbacks }: Remembering, thing: KnownThing, content: unknown): void {
  if (content === null || content === undefined) callbacks.known?.delete(keyOf(thing));
  else callbacks.known?.set(keyOf(thing), content);
}

/** After a change in place: the model knows the rest of it as well as before. */
export function rememberChange(context: ToolContext, thing: KnownThing, before: unknown, after: unknown): void {
  if (isSameValue(knownOf(context, thing), before)) remember(context, thing, after);
}

/** Writes, unless the model builds on something older than what is there. What it never saw, it means to replace. */
export async function replaceKnown<Answer>(
  context: ToolContext,
  thing: KnownThing,
  read: () => Promise<unknown>,
  write: () => Promise<Answer>,
): Promise<Answer> {
  const known = knownOf(context, thing);
  const readNow = () => read().catch(() => null);
  if (known !== undefined && !isSameValue(known, await readNow())) throw new Refusal(changedMeanwhile(thing));
  const answer = await write();
  // Commands that run after a write may have put the text in order.
  if (context.callbacks.known) remember(context, thing, await readNow());
  return answer;
}

export function changedMeanwhile([kind, name]: KnownThing): string {
  return `Error: somebody else has changed the ${kind} "${name}" since you last read it. Nothing was written. Read it again and make your change in what it holds now.`;
}

/** A component's folder may be spelled otherwise than its spec. */
function keyOf([kind, name]: KnownThing): string {
  return `${kind} ${kind === 'file' ? name : specSpelling(name)}`;
}
