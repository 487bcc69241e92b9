import type { Operation } from '../../common/contract/operation.ts';
import { requestFallback } from './fallback.ts';
import { getBridge, isDesktopShell } from './shell.ts';

type Argument<Call extends unknown[]> = Call[0];

/**
 * The client function of an operation. `toArgument` builds the argument record from the function's own
 * arguments, `fromReply` what it resolves with; without them both pass as they are.
 */
export function client<Call extends unknown[], Reply>(
  operation: Operation<Call, Reply>,
): (...call: Call) => Promise<Awaited<Reply>>;
export function client<Call extends unknown[], Reply, Own extends unknown[]>(
  operation: Operation<Call, Reply>,
  toArgument: (...own: Own) => Argument<Call>,
): (...own: Own) => Promise<Awaited<Reply>>;
export function client<Call extends unknown[], Reply, Own extends unknown[], Result>(
  operation: Operation<Call, Reply>,
  toArgument: (...own: Own) => Argument<Call>,
  fromReply: (reply: Awaited<Reply>) => Result,
): (...own: Own) => Promise<Result>;
export function client(
  operation: Operation<unknown[], unknown>,
  toArgument: (...own: unknown[]) => unknown = (argument) => argument,
  fromReply: (reply: unknown) => unknown = (reply) => reply,
) {
  return async (...own: unknown[]) => fromReply(await call(operation, toArgument(...own)));
}

async function call({ name, outside }: Operation<unknown[], unknown>, argument: unknown): Promise<unknown> {
  if (isDesktopShell() || outside.kind === 'bridge-only') {
    return argument === undefined ? getBridge().invoke(name) : getBridge().invoke(name, argument);
  }
  switch (outside.kind) {
    case 'request':
      return requestFallback(outside, argument);
    case 'fails':
      throw new Error(outside.message);
    case 'answers':
      return outside.value;
  }
}

/** For a reply that the screens have no use for. */
export const nothing = (): void => {};
