import { requirePlatformId } from '../platforms/platform-ids.ts';
import { fieldsOf, isRecord } from '../values/records.ts';

/**
 * What an operation's argument has to look like. The page, and through it a language model, says what it likes:
 * a shape refuses it with one sentence before a service sees it. The argument's type follows from it.
 */

export interface Shape<Value> {
  /** Fails unless the value fits; `name` is what the sentence calls it. */
  (value: unknown, name: string): void;
  /** Never set: it carries the type. */
  readonly shaped?: () => Value;
}

/** The type that a shape lets pass. */
export type Shaped<Of> = Of extends Shape<infer Value> ? Value : never;

type Members = Record<string, Shape<unknown>>;
type OptionalKey<Of extends Members> = { [Key in keyof Of]: undefined extends Shaped<Of[Key]> ? Key : never }[keyof Of];
type RecordOf<Of extends Members> = Joined<
  { [Key in Exclude<keyof Of, OptionalKey<Of>>]: Shaped<Of[Key]> } & { [Key in OptionalKey<Of>]?: Shaped<Of[Key]> }
>;
type Joined<Of> = { [Key in keyof Of]: Of[Key] };

const asked =
  <Value>(fits: (value: unknown) => boolean, what: string): Shape<Value> =>
  (value, name) => {
    if (!fits(value)) throw new Error(`${name} has to be ${what}.`);
  };

export const text = asked<string>((value) => typeof value === 'string', 'text');
export const filled = asked<string>((value) => typeof value === 'string' && value.trim() !== '', 'text, and not empty');
export const flag = asked<boolean>((value) => typeof value === 'boolean', 'true or false');
export const number = asked<number>((value) => Number.isFinite(value), 'a number');

export const platformId: Shape<string> = requirePlatformId;

export const oneOf = <const Value extends string>(...values: readonly Value[]): Shape<Value> =>
  asked((value) => values.includes(value as Value), `one of ${values.map((value) => `"${value}"`).join(', ')}`);

/** For what the service itself looks through, member by member. */
export const anything =
  <Value>(): Shape<Value> =>
  () => {};

/** A record whose members the service knows to read, whatever they hold. */
export const anyRecord = <Value extends object>(): Shape<Value> => asked(isRecord, 'a record');

export const optional =
  <Value>(shape: Shape<Value>): Shape<Value | undefined> =>
  (value, name) => {
    if (value !== undefined) shape(value, name);
  };

export const nullable =
  <Value>(shape: Shape<Value>): Shape<Value | null> =>
  (value, name) => {
    if (value !== null) shape(value, name);
  };

export const listOf =
  <Value>(shape: Shape<Value>): Shape<Value[]> =>
  (value, name) => {
    if (!Array.isArray(value)) throw new Error(`${name} has to be a list.`);
    value.forEach((entry, index) => {
      shape(entry, `${name}[${index}]`);
    });
  };

export const mapOf =
  <Value>(shape: Shape<Value>): Shape<Record<string, Value>> =>
  (value, name) => {
    if (!isRecord(value)) throw new Error(`${name} has to be a record.`);
    for (const [key, entry] of Object.entries(value)) shape(entry, `${name}.${key}`);
  };

/** Members that it doesn't name pass unseen. For a type that is written elsewhere, none may be left out. */
export function record<Of extends Members>(members: Of): Shape<RecordOf<Of>>;
export function record<Value extends object>(members: { [Key in keyof Value]-?: Shape<Value[Key]> }): Shape<Value>;
export function record(members: Members): Shape<object> {
  return (value, name) => {
    const given = fieldsOf(value);
    // First, so that a request without its record hears what is missing.
    for (const [key, shape] of Object.entries(members)) {
      shape(Object.hasOwn(given, key) ? given[key] : undefined, `"${key}"`);
    }
    if (given !== value) throw new Error(`${name} has to be a record.`);
  };
}

/** Refuses with a sentence of its own, for what a user can put right. */
export const saying =
  <Value>(sentence: string, shape: Shape<Value>): Shape<Value> =>
  (value, name) => {
    try {
      shape(value, name);
    } catch {
      throw new Error(sentence);
    }
  };
