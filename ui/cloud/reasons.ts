/**
 * Why something isn't in step with the team: one list, which the chip, "At a glance" and the publish form read. Whoever
 * finds another reason adds its kind in `common/sync/reasons.ts`, and its words here.
 */
import type { Reason, ReasonKind } from '../../common/sync/reasons.ts';
import { unitLabel } from '../../common/sync/unit-names.ts';
import { conflictLabel } from './conflicts/conflict-list.ts';
import type { Standing, SyncSummary } from './standing.ts';

interface ReasonWords {
  /** On the chip, for so many of them. Left out where something else there tells of it. */
  chip?: string | ((count: number) => string);
  /** Takes the place of the branch's name on the chip: until somebody does something about it, nothing is sent. */
  isHoldingUp?: boolean;
  /** Nobody has to do anything about it. */
  isFine?: boolean;
  /** For a closer look at the chip; left out, it is the messages. */
  title?(reasons: readonly Reason[], branch: string): string;
  /** In "At a glance"; left out, it is the message. */
  glance?: string;
}

const NOT_SENT = "some changes couldn't be sent";
const NOT_ALL = 'Not all synced';

/** The most pressing first. */
const WORDS: Record<ReasonKind, ReasonWords> = {
  paused: { chip: 'Sync paused', isHoldingUp: true, glance: 'paused, since git may have put older files here' },
  'git-at-work': { chip: 'Sync paused', isHoldingUp: true },
  'broken-settings': { chip: 'Mistake in corvalen.yml', isHoldingUp: true, glance: 'corvalen.yml can’t be read' },
  'other-library': { chip: 'Sync paused', isHoldingUp: true, glance: NOT_SENT },
  'not-in-cloud': { chip: 'Not in the cloud', isHoldingUp: true, isFine: true },
  'no-project': { chip: 'Not in this team’s cloud', isHoldingUp: true },
  'session-ended': { chip: 'Signed out', isHoldingUp: true },
  'invalid-spec': {
    chip: (count) => (count === 1 ? '1 invalid spec' : `${count} invalid specs`),
    isHoldingUp: true,
    title: (reasons) => {
      const names = reasons.map(({ name }) => name).join(', ');
      return [`Not pushed until the spec YAML is fixed: ${names}.`, messagesOf(reasons)].join('\n\n');
    },
    glance: NOT_SENT,
  },
  unreachable: {
    chip: 'Offline',
    title: () => 'Your changes stay on this computer until the cloud can be reached.',
    glance: "couldn't reach the cloud",
  },
  failed: { chip: 'Not synced' },
  'held-back': {
    chip: 'Only here',
    title: (_, branch) =>
      `“${branch}” doesn’t take changes from here now, so yours wait on this computer. “Start new work” on the Releases page takes them along.`,
    glance: 'some changes wait for “Start new work”',
  },
  'broken-reference': { chip: 'Broken reference' },
  damaged: { chip: 'Damaged file' },
  'not-sent': { chip: NOT_ALL, glance: NOT_SENT },
  'left-out': { chip: NOT_ALL, glance: NOT_SENT },
  'not-published': { chip: 'New copies are behind' },
  // They have a number, a button and a dialog of their own.
  conflict: {},
};
const KINDS = Object.keys(WORDS);

/** The most pressing first; none where all is in step. */
export function reasonsOf({ error, obstacle, lastSummary }: Standing): Reason[] {
  const reasons: Reason[] = [
    ...(error === null ? [] : [{ kind: obstacle ?? ('failed' as const), message: error }]),
    ...(lastSummary ? reasonsIn(lastSummary) : []),
  ];
  return reasons.sort((one, other) => KINDS.indexOf(one.kind) - KINDS.indexOf(other.kind));
}

function reasonsIn({ tokens, components, snapshot, snapshotFailure }: SyncSummary): Reason[] {
  const {
    skipped,
    conflicts,
    invalidSpecs = [],
    leftOut = [],
    leftBehind = [],
    damaged = [],
    heldBack = [],
  } = components;
  const reasons: Reason[] = [...(tokens.reasons ?? [])];
  const add = (kind: ReasonKind, message: string, name?: string) =>
    reasons.push({ kind, message, ...(name !== undefined && { name }) });
  if (tokens.brokenReferences) add('broken-reference', tokens.brokenReferences);
  if (skipped) {
    const { platform, indexedPlatform } = skipped;
    add(
      'other-library',
      `Component sync is paused. This project's synced history belongs to the "${indexedPlatform}" library, but "${platform}" is active, so changes here are not being pushed. Switch back to ${indexedPlatform} to resume.`,
    );
  }
  for (const one of conflicts) add('conflict', `${conflictLabel(one)} was changed in two places. Settle that first.`);
  for (const { name, message } of invalidSpecs) add('invalid-spec', message, name);
  for (const { name, message } of [...leftOut, ...leftBehind]) add('left-out', `${unitLabel(name)}: ${message}`);
  for (const { name, message } of damaged) add('damaged', `${unitLabel(name)}: ${message}`);
  for (const { name } of heldBack) {
    add('held-back', `${unitLabel(name)} was changed here, but not reviewed. “Start new work” takes it along.`);
  }
  const { tooLarge = [] } = snapshot && 'files' in snapshot ? snapshot : {};
  for (const path of tooLarge.filter((one) => !leftBehind.some(({ file }) => file === one))) {
    add(
      'left-out',
      `${path} is larger than 10 MB, so new copies and builds don’t get it. Make it smaller, or name it in a .gitignore.`,
    );
  }
  if (snapshotFailure) {
    add('not-published', `New copies of this project don’t start from its latest files. ${snapshotFailure}`);
  }
  return reasons;
}

/** What was changed here waits for a branch that takes it. */
export const isHeldBack = (summary: SyncSummary): boolean =>
  reasonsIn(summary).some(({ kind }) => kind === 'held-back');

/** What the chip says of the most pressing reason, and of all others that it has the same words for. */
export function chipOf(reasons: readonly Reason[], branch: string) {
  const first = reasons.find(({ kind }) => WORDS[kind].chip);
  if (!first) return null;
  const { chip = '', title = messagesOf, isHoldingUp = false, isFine = false } = WORDS[first.kind];
  const alike = reasons.filter(({ kind }) => WORDS[kind].chip === chip);
  const text = typeof chip === 'string' ? chip : chip(alike.length);
  return { kind: first.kind, text, title: title(alike, branch), isHoldingUp, isFine };
}

export const glanceOf = ({ kind, message }: Reason): string => WORDS[kind].glance ?? message;

/** What couldn't be sent, and what to do about it, where "At a glance" only says that there is something. */
export const notSent = (reasons: readonly Reason[]): string[] =>
  reasons.filter(({ kind }) => WORDS[kind].glance === NOT_SENT).map(({ message }) => message);

const messagesOf = (reasons: readonly Reason[]) => reasons.map(({ message }) => message).join('\n\n');
