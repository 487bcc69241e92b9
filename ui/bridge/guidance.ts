/*
 * Reads, writes and deletes the system guidance, reads the design text, and takes or drops a
 * pending inspiration.
 */
import { guidance } from '../../common/contract/guidance.ts';
import type { SystemGuidance } from '../../common/project/system-guidance.ts';
import { client, nothing } from './client.ts';

export const readSystemGuidance = client(guidance.readSystemGuidance);
/**
 * `base` has three states: left out, it isn't in the request at all, while null is sent as null.
 * Inside the arrow function `guidance` is the parameter and hides the imported contract.
 */
export const writeSystemGuidance = client(
  guidance.writeSystemGuidance,
  (guidance: SystemGuidance, base?: SystemGuidance | null) => ({ guidance, ...(base !== undefined && { base }) }),
);
export const deleteSystemGuidance = client(guidance.deleteSystemGuidance, () => undefined, nothing);

const readDesignMdReply = client(guidance.readDesignMd);
/**
 * Unwraps the reply, so callers get the text itself or null.
 */
export const readDesignMd = async (): Promise<string | null> => (await readDesignMdReply()).text;
export const takePendingInspiration = client(guidance.takePendingInspiration);
export const dropPendingInspiration = client(guidance.dropPendingInspiration, () => undefined, nothing);
