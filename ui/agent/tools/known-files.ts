import { compactName } from '../../../common/components/component-names.ts';
import { inLineEndsOf } from '../../../common/text/line-ends.ts';
import { isRecord, isSameValue } from '../../../common/values/records.ts';
import type { ToolContext } from './tool.ts';

type Remembering = Pick<ToolContext, 'callbacks'>;

export type KnownThing = readonly [kind: 'component' | 'recipe' | 'spec' | 'token layer' | FileKind, name: string];
type FileKind = 'file' | 'beginning of the file';

/** Undefined for what the model never saw. */
export function knownOf({ callbacks }: Remembering, thing: KnownThing): unknown {
  return callbacks.known?.get(keyOf(thing));
}

/** Whether the model has seen such a text of the kind, under any name. */
export function knows({ callbacks }: Remembering, kind: KnownThing[0], isSought: (text: string) => boolean): boolean {
  return [...(callbacks.known ?? [])].some(([key, text]) => key.startsWith(`${kind} `) && isSought(String(text)));
}

/** Without content, it isn't there any more. */
export function remember({ callbacks }: Remembering, thing: KnownThing, content: unknown): void {
  if (content === null || content === undefined) callbacks.known?.delete(keyOf(thing));
  else callbacks.known?.set(keyOf(thing), content);
}

/** What isn't there any more needs no reading before it is written anew. `read` answers null for what it can't tell. */
export async function forgetRemoved(
  context: Remembering,
  thing: KnownThing,
  read: () => Promise<object | null>,
): Promise<void> {
  const known = knownOf(context, thing);
  if (!isRecord(known)) return;
  const now = (await read().catch(() => null)) as Record<string, unknown> | null;
  if (now) remember(context, thing, Object.fromEntries(Object.entries(known).filter(([part]) => now[part] !== '')));
}

/** After a change in place: the model knows the rest of it as well as before. */
export function rememberChange(context: ToolContext, thing: KnownThing, before: unknown, after: unknown): void {
  if (isSameValue(knownOf(context, thing), before)) remember(context, thing, after);
}

/** As `rememberChange`, for each of the files that belong together. */
export function rememberPatch(context: Remembering, thing: KnownThing, before: object, after: object): void {
  const known = knownOf(context, thing);
  if (!isRecord(known)) return;
  const [was, now] = [before, after] as Record<string, unknown>[];
  const parts = Object.keys(known).map((part) => [part, known[part] === was?.[part] ? now?.[part] : known[part]]);
  remember(context, thing, Object.fromEntries(parts));
}

/**
 * After a save of files that belong together: the model knows those that it wrote. Where it only repeated what it had
 * read, the newer text of others stays, which it hasn't seen; the answer tells it so.
 */
export function rememberWritten(
  context: Remembering,
  thing: KnownThing,
  texts: Partial<Record<string, string>>,
  saved: object = {},
): string {
  const now = saved as Partial<Record<string, string>>;
  const known = (knownOf(context, thing) ?? {}) as Partial<Record<string, string>>;
  const isTheirs = ([file, text]: [string, string | undefined]) => {
    const before = known[file];
    return before !== undefined && inLineEndsOf(before, text ?? '') === before && now[file] !== before;
  };
  const written = Object.entries(texts).filter(([, text]) => text !== undefined);
  const seen = written.filter((entry) => !isTheirs(entry)).map(([file]) => [file, now[file]]);
  remember(context, thing, { ...known, ...Object.fromEntries(seen) });
  const theirs = written.filter(isTheirs).map(([file]) => file);
  return theirs.length === 0
    ? ''
    : ` Others have changed its ${theirs.join(', ')} since you last read it, and that stays. Read it before you build on it.`;
}

/**
 * What the model's text of a file is made from. What it never saw it takes for not being there: whatever is there after
 * all is then refused, and not replaced unread.
 */
export function baseOfText(context: Remembering, thing: KnownThing): string | undefined {
  return (knownOf(context, thing) as string | undefined) ?? (context.callbacks.known && '');
}

/** As `baseOfText`, for files that belong together. */
export function baseOfTexts<Kind extends string>(
  context: Remembering,
  thing: KnownThing,
  kinds: readonly Kind[],
): Partial<Record<Kind, string>> {
  const unseen = context.callbacks.known ? Object.fromEntries(kinds.map((kind) => [kind, ''])) : {};
  return { ...unseen, ...(knownOf(context, thing) as object | undefined) } as Partial<Record<Kind, string>>;
}

/** Why nothing was written: there is something else than the model builds on. */
export function refusedWrite(context: Remembering, thing: KnownThing, places: string[] = []): string {
  const known = knownOf(context, thing);
  const isSeen = isRecord(known) ? places.some((place) => known[place]) : known !== undefined;
  if (isSeen) return changedMeanwhile(thing, places);
  const [kind, name] = thing;
  const where = places.length > 0 ? ` (${places.join(', ')})` : '';
  return `Error: there is a ${kind} "${name}"${where} already, and you haven't read it. Nothing was written. Read it first, and make your change in what it holds.`;
}

export function changedMeanwhile([kind, name]: KnownThing, places: string[] = []): string {
  const where = places.length > 0 ? ` (${places.join(', ')})` : '';
  return `Error: somebody else has changed the ${kind} "${name}"${where} since you last read it. Nothing was written. Read it again and make your change in what it holds now.`;
}

const isFile = (kind: string) => kind.endsWith('file');

/** A component's folder may be spelled otherwise than its spec. */
function keyOf([kind, name]: KnownThing): string {
  return `${kind} ${isFile(kind) ? name : compactName(name)}`;
}
