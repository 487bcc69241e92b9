import type { ChangeRequest, ChangeRequestDiff, MergeAttempt, OpenedChangeRequest } from '../sync/change-requests.ts';
import { family, operation, outside } from './operation.ts';
import {
  filled,
  flag,
  listOf,
  mapOf,
  number,
  oneOf,
  optional,
  platformId,
  record,
  type Shape,
  type Shaped,
  text,
} from './shapes.ts';

const desktopOnly = outside.fails('Change requests are only available in the desktop app.');

const id: Shape<number | string> = (value, name) => (typeof value === 'number' ? number : filled)(value, name);
const identified = record({ id });
/** Whose words count where the two clash. */
const textChoice = record({ seen: filled, side: oneOf('source', 'target') });
export type TextChoice = Shaped<typeof textChoice>;
const platform: Shape<string> = (value, name) => {
  if (value !== '') platformId(value, name);
};

const newChangeRequest = record({
  title: filled,
  description: optional(text),
  /** Opens the request even where the branch has no changes. */
  allowEmpty: optional(flag),
});
export type NewChangeRequest = Shaped<typeof newChangeRequest>;

const mergeRequest = record({ id, choices: optional(listOf(textChoice)) });
export type MergeRequest = Shaped<typeof mergeRequest>;

/** A unit whose files on disk now hold what both branches have made of it. */
const rebasedUnit = record({
  name: filled,
  /** The other branch's version that was merged. */
  lineageParent: number,
  summary: optional(text),
  /** The conflict's. Empty or left out for the history from before platforms had names. */
  platform: optional(platform),
  /** Refused when the files on disk belong to another one. */
  branch: optional(filled),
  /** The files of the other branch's version. A library's own files are then joined. */
  targetManifest: optional(mapOf(text)),
});
export type RebasedUnit = Shaped<typeof rebasedUnit>;

export const changeRequests = family({
  listChangeRequests: operation<{ changeRequests: ChangeRequest[]; currentBranch: string }>(desktopOnly),
  /** For the current branch. */
  createChangeRequest: operation<OpenedChangeRequest>(desktopOnly).taking(newChangeRequest),
  /** The changed files, by their paths in the project, that no sync carries; null where git can't tell. */
  getUnsharedLocalChanges: operation<string[] | null>(outside.answers(null)),
  getChangeRequestDiff: operation<ChangeRequestDiff>(desktopOnly).taking(identified),
  attemptCrMerge: operation<MergeAttempt>(desktopOnly).taking(mergeRequest),
  closeChangeRequest: operation<{ ok: true }>(desktopOnly).taking(identified),
  /**
   * `kept` are the files that both have changed, and that stayed as they are here. `folder` is that of the component to which
   * all of them belong, in a unit that sorts components.
   */
  pushRebasedComponent: operation<{ version: number; kept: string[]; folder?: string }>(desktopOnly).taking(
    rebasedUnit,
  ),
});
