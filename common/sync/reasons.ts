import type { SyncObstacle } from './obstacles.ts';

/** Why something isn't in step with the team. `ui/cloud/reasons.ts` has the words for each. */
export type ReasonKind =
  | SyncObstacle
  /** The history from before platforms had names belongs to another library than the active one. */
  | 'other-library'
  | 'invalid-spec'
  /** The last pass broke off, for whatever cause. */
  | 'failed'
  /** The branch takes no changes from here. */
  | 'held-back'
  | 'conflict'
  /** It can't travel as it is. */
  | 'left-out'
  /** Only a remainder of a file has arrived. */
  | 'damaged'
  /** Tokens refer to what isn't there, so that the stylesheets go without them. */
  | 'broken-reference'
  /** Tokens, settings or guidance that the cloud hasn't taken. */
  | 'not-sent'
  /** The project's files, from which new copies and builds start. */
  | 'not-published';

export interface Reason {
  kind: ReasonKind;
  /** The unit that it is about, or whatever else has a name. */
  name?: string;
  /** The cause, and what can be done about it, in sentences. */
  message: string;
}
