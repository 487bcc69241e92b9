/*
 * Turns the callback that asks for a script permission into a promise of one of three answers.
 */
import type { ScriptPermissionRequest } from './questions.ts';
import type { ToolCallbacks } from './tool-callbacks.ts';

/** Whatever isn't plainly an "allowed" counts as denied. */
export async function permissionFor(
  request: ScriptPermissionRequest,
  callbacks: ToolCallbacks,
): Promise<'allowed' | 'denied' | 'nobody to ask'> {
  if (!callbacks.onScriptPermissionRequested) return 'nobody to ask';
  // Waits without a time limit, and only the first answer counts.
  const permission = await new Promise<{ status?: unknown } | undefined>((answer) => {
    callbacks.onScriptPermissionRequested?.(request, answer);
  });
  return permission?.status === 'allowed' ? 'allowed' : 'denied';
}
