import type {
  ChangeRequest,
  ChangeRequestDiff,
  MergeAttempt,
  OpenedChangeRequest,
  TextChoice,
} from '../sync/change-requests.ts';
import type { Manifest } from '../sync/components.ts';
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
  text,
} from './shapes.ts';

export interface NewChangeRequest {
  title: string;
  description?: string;
  /** Opens the request even where the branch has no changes. */
  allowEmpty?: boolean;
}

/** A unit whose files on disk now hold what both branches have made of it. */
export interface RebasedUnit {
  name: string;
  /** The other branch's version that was merged. */
  lineageParent: number;
  summary?: string;
  /** The conflict's. Empty for the history from before platforms had names, as is none. */
  platform?: string;
  /** Refused when the files on disk belong to another one. */
  branch?: string;
  /** The files of the other branch's version. A library's own files are then joined. */
  targetManifest?: Manifest;
}

export interface MergeRequest {
  id: ChangeRequest['id'];
  choices?: TextChoice[];
}

const desktopOnly = outside.fails('Change requests are only available in the desktop app.');

const id: Shape<number | string> = (value, name) => (typeof value === 'number' ? number : filled)(value, name);
const identified = record({ id });
const choice = record<TextChoice>({ seen: filled, side: oneOf('source', 'target') });
const platform: Shape<string> = (value, name) => {
  if (value !== '') platformId(value, name);
};

export const changeRequests = family({
  listChangeRequests: operation<void, { changeRequests: ChangeRequest[]; currentBranch: string }>(desktopOnly),
  /** For the current branch. */
  createChangeRequest: operation<NewChangeRequest, OpenedChangeRequest>(
    desktopOnly,
    record<NewChangeRequest>({ title: filled, description: optional(text), allowEmpty: optional(flag) }),
  ),
  /** The changed files, by their paths in the project, that no sync carries; null where git can't tell. */
  getUnsharedLocalChanges: operation<void, string[] | null>(outside.answers(null)),
  getChangeRequestDiff: operation<{ id: number | string }, ChangeRequestDiff>(desktopOnly, identified),
  attemptCrMerge: operation<MergeRequest, MergeAttempt>(
    desktopOnly,
    record<MergeRequest>({ id, choices: optional(listOf(choice)) }),
  ),
  closeChangeRequest: operation<{ id: number | string }, { ok: true }>(desktopOnly, identified),
  pushRebasedComponent: operation<RebasedUnit, { version: number; kept: string[] }>(
    desktopOnly,
    record<RebasedUnit>({
      name: filled,
      lineageParent: number,
      summary: optional(text),
      platform: optional(platform),
      branch: optional(filled),
      targetManifest: optional(mapOf(text)),
    }),
  ),
});
