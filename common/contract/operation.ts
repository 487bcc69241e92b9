/**
 * What an operation of the bridge is: a name, an argument record and what it has to look like, a reply, and what
 * happens when the interface runs in an ordinary browser, without the desktop shell.
 */
import type { Shape, Shaped } from './shapes.ts';

/** How a fallback request's failed response becomes one sentence. */
export type ErrorForm =
  /** The fixed text. */
  | 'fixed'
  /** The body's `error` when it is text that is not blank, else the fixed text. */
  | 'readable'
  /** The body's `error` when there is one; a body that is no JSON fails with the reader's own error. */
  | 'error'
  /** As `error`, but a body that is no JSON counts as an empty record. */
  | 'lenient'
  /** The body as text when there is any, else the fixed text. */
  | 'text';

export interface FallbackRequest {
  kind: 'request';
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  /** Either the route or, for a route that holds an argument, a function of the operation's argument. */
  route: string | ((argument: never) => string);
  form: ErrorForm;
  failure: string;
  /** The request's body where it differs from the operation's argument. */
  body?: (argument: never) => unknown;
  /** What a failed response answers instead of failing. */
  otherwise?: (response: { status: number }) => { answer: unknown } | null;
  /** What `otherwise` answers also stands in when the request itself fails. */
  answersWhenUnreachable?: boolean;
}

export type Outside =
  FallbackRequest | { kind: 'fails'; message: string } | { kind: 'answers'; value: unknown } | { kind: 'bridge-only' };

type RequestOptions = Pick<FallbackRequest, 'body' | 'otherwise' | 'answersWhenUnreachable'>;

const request =
  (method: FallbackRequest['method']) =>
  (route: FallbackRequest['route'], form: ErrorForm, failure: string, options: RequestOptions = {}): Outside => ({
    kind: 'request',
    method,
    route,
    form,
    failure,
    ...options,
  });

export const outside = {
  get: request('GET'),
  post: request('POST'),
  patch: request('PATCH'),
  delete: request('DELETE'),
  /** Fails before any request. */
  fails: (message: string): Outside => ({ kind: 'fails', message }),
  /** Answers a fixed value without a request. */
  answers: (value: unknown): Outside => ({ kind: 'answers', value }),
  /** Needs the bridge object and fails as its lookup does. */
  bridgeOnly: { kind: 'bridge-only' } as Outside,
};

export interface Operation<Arguments extends unknown[], Reply> {
  /** Given by `family`. */
  readonly name: string;
  readonly outside: Outside;
  /** A shape for each argument, in their order. */
  readonly takes: readonly Shape<unknown>[];
  /** Never set: it carries the types. */
  readonly signature?: (...call: Arguments) => Reply;
}

type ArgumentsOf<Shapes extends unknown[]> = Shapes extends [infer First, ...infer Others]
  ? undefined extends Shaped<First>
    ? [argument?: Shaped<First>, ...others: ArgumentsOf<Others>]
    : [argument: Shaped<First>, ...others: ArgumentsOf<Others>]
  : [];

/** Complete as it is for an operation without an argument. Any other one is `taking` what its shapes say. */
export function operation<Reply>(elsewhere: Outside) {
  const taking = <Shapes extends Shape<unknown>[]>(...takes: Shapes): Operation<ArgumentsOf<Shapes>, Reply> => ({
    name: '',
    outside: elsewhere,
    takes,
  });
  return { ...taking(), taking };
}

// biome-ignore lint/suspicious/noExplicitAny: a family holds operations of every signature
export type AnyOperation = Operation<any, any>;
export type Family = Readonly<Record<string, AnyOperation>>;

/** Names each operation after its key. */
export function family<Operations extends Family>(operations: Operations): Operations {
  return Object.fromEntries(
    Object.entries(operations).map(([name, entry]) => [name, { ...entry, name }]),
  ) as unknown as Operations;
}

export type Handler<Entry extends AnyOperation> =
  Entry extends Operation<infer Arguments, infer Reply> ? (...call: Arguments) => Reply | Promise<Reply> : never;

export type Handlers<Operations extends Family> = { [Name in keyof Operations]: Handler<Operations[Name]> };

/** Fails with one sentence unless a call's arguments are what the operation takes. */
export function checkArguments({ name, takes }: AnyOperation, call: readonly unknown[]): void {
  takes.forEach((shape, place) => {
    shape(call[place], `The argument of ${name}`);
  });
}
