/**
 * The input of a tool, written once: the schema that the model gets, the type that the tool's code sees, and what is
 * answered to a call without something that the tool needs.
 */
import { parsedJson } from '../../../common/text/json-text.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';

export interface Property<Value> {
  /** Models of every provider take this little of JSON Schema: type, description, enum, items, properties, required. */
  readonly schema: Readonly<Record<string, unknown>>;
  fits(value: unknown): boolean;
  readonly isOptional?: boolean;
  /** Said in place of the list of all that the tool needs. */
  readonly refusal?: string;
  /** Never set: it carries the type. */
  readonly value?: Value;
}

// biome-ignore lint/suspicious/noExplicitAny: an input holds properties of every type
export type Properties = Readonly<Record<string, Property<any>>>;

type Optional<Value> = Property<Value> & { readonly isOptional: true };
type ValueOf<Entry> = Entry extends Property<infer Value> ? Value : never;
type OptionalKeys<Members> = {
  [Key in keyof Members]: Members[Key] extends { isOptional: true } ? Key : never;
}[keyof Members];

/**
 * The required members are what they say. The model may have put anything into the optional ones and into whatever lies
 * deeper, so a tool looks before it relies on them, or leaves that to the service that it hands them to.
 */
export type InputOf<Members extends Properties> = {
  [Key in Exclude<keyof Members, OptionalKeys<Members>>]: ValueOf<Members[Key]>;
} & { [Key in OptionalKeys<Members>]?: ValueOf<Members[Key]> };

function property<Value>(
  type: string | string[] | null,
  description: string | undefined,
  fits: (value: unknown) => boolean,
  more: Record<string, unknown> = {},
): Property<Value> {
  return { schema: { ...(type && { type }), ...(description && { description }), ...more }, fits };
}

/** An empty text counts as missing. */
export const text = (description?: string) =>
  property<string>('string', description, (value) => isText(value) && !!value);
export const textOrNone = (description?: string) => property<string>('string', description, isText);
export const textOrNumber = (description?: string) =>
  property<string | number>(['string', 'number'], description, (value) => isText(value) || isNumber(value));
export const number = (description?: string) => property<number>('number', description, isNumber);
export const flag = (description?: string) =>
  property<boolean>('boolean', description, (value) => value === true || value === false);
export const anything = (description?: string) => property<unknown>(null, description, (value) => value !== undefined);
export const anyRecord = (description?: string) => property<Record<string, unknown>>('object', description, isRecord);

/** The model is told the choices. Whether its own is among them, the tool has to see. */
export const oneOf = <const Choice extends string>(
  choices: readonly Choice[],
  description?: string,
): Property<Choice> => property('string', description, (value) => isText(value) && !!value, { enum: choices });

/** The value as its schema has it, at any depth: some models send a list as its JSON text. */
function readLists({ type, items, properties }: Readonly<Record<string, unknown>>, value: unknown): unknown {
  const parsed = type === 'array' && isText(value) ? parsedJson(value) : value;
  if (type === 'array' && Array.isArray(parsed)) return parsed.map((entry) => readLists(fieldsOf(items), entry));
  if (!isRecord(value) || !isRecord(properties)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, entry]) => [name, readLists(fieldsOf(properties[name]), entry)]),
  );
}

/** The input as the tool reads it. */
export function readInput(members: Properties, sent: Readonly<Record<string, unknown>>): Record<string, unknown> {
  // Some providers have a model fill in every property, with null for those it has no use for.
  const filled = Object.fromEntries(Object.entries(sent).filter(([, value]) => value !== null));
  return readLists(objectSchema(members), filled) as Record<string, unknown>;
}

export const listOf = <Value>(entry: Property<Value>, description?: string) =>
  property<Value[]>('array', description, Array.isArray, { items: entry.schema });

export const record = <Members extends Properties>(members: Members, description?: string) =>
  property<InputOf<Members>>('object', description, isRecord, objectSchema(members));

export const optional = <Value>(entry: Property<Value>): Optional<Value> => ({ ...entry, isOptional: true });

/** Refuses with a sentence of its own, also an optional value that is there and can't be used. */
export const saying = <Entry extends Property<unknown>>(refusal: string, entry: Entry, fits = entry.fits): Entry => ({
  ...entry,
  refusal,
  fits,
});

export function objectSchema(members: Properties): Record<string, unknown> {
  const required = requiredNames(members);
  return {
    type: 'object',
    properties: Object.fromEntries(Object.entries(members).map(([name, { schema }]) => [name, schema])),
    ...(required.length > 0 && { required }),
  };
}

/** Why a call can't be carried out, or null. */
export function refuseInput(members: Properties, input: Readonly<Record<string, unknown>>): string | null {
  const needed = requiredNames(members).filter((name) => !members[name]?.refusal);
  if (needed.some((name) => !members[name]?.fits(input[name]))) return listNeeds(needed);
  const unusable = Object.entries(members).find(
    ([name, { refusal, isOptional, fits }]) =>
      refusal && !fits(input[name]) && !(isOptional && input[name] === undefined),
  );
  return unusable?.[1].refusal ?? null;
}

function requiredNames(members: Properties): string[] {
  return Object.entries(members).flatMap(([name, { isOptional }]) => (isOptional ? [] : [name]));
}

function listNeeds(names: string[]): string {
  const last = names.at(-1);
  if (names.length === 1) return `${last} is required`;
  const others = names.slice(0, -1).join(', ');
  return `${others}${names.length > 2 ? ',' : ''} and ${last} are required`;
}

function isText(value: unknown): value is string {
  return typeof value === 'string';
}

function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}
