/** The form of `.corvalen/sync.json`, and how older ones are read. */
import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { type BranchStanding, DEFAULT_BRANCH, type TextKind } from '../../../common/sync/branches.ts';
import { type Manifest, UNQUALIFIED_PLATFORM } from '../../../common/sync/components.ts';
import type { Hlc, ScopedTokenOp, TokenOp } from '../../../common/sync/token-operations.ts';
import { filledText } from '../../../common/text/filled-text.ts';
import { jsonRecord } from '../../../common/text/json-text.ts';
import { fieldsOf, filterMembers, isRecord, mapMembers, ownMember } from '../../../common/values/records.ts';
import { stampOf } from '../../files/file-stamp.ts';
import { renameSync } from '../../files/held-files.ts';
import { requireWritable } from '../../files/outward-links.ts';
import { notesWithPassedOver, type PassedOver, withoutPassedOver, withPassedOver } from './passed-over.ts';

export const SCHEMA_VERSION = 3;

/** What this copy and the cloud last agreed on for one unit. */
export interface ComponentBase {
  baseVersion: number;
  files: Manifest;
  /** Null where that version has no spec; left out where specs weren't looked at. */
  specSha?: string | null;
  /** How the files read here, where they are not kept as that version has them. */
  here?: Manifest;
  /** Pictures that were deleted here, and that no version since has had. */
  gone?: string[];
  /** Where components have left for another place, which the cloud has yet to hear here: by their prefixes, where they went. */
  left?: Readonly<Record<string, string>>;
}

/** Bases by the names of their units. */
export type ComponentBases = Record<string, ComponentBase>;

export interface KnownTokenOp extends ScopedTokenOp {
  /** The token came after its document was first shared. */
  isAdded?: boolean;
}

/** The version of each text that is kept whole. */
export type TextVersions = { [Kind in TextKind as `${Kind}Version`]?: number | undefined };

/** One branch's line of history. */
export interface BranchSlice extends TextVersions {
  /** Where the token operations were read up to; empty from the start. */
  cursor: string;
  /** The last one on each token that the cloud has sent. */
  ops: KnownTokenOp[];
  /** Operations that the cloud hasn't confirmed. */
  outbox: ScopedTokenOp[];
  renderings: Record<string, ComponentBases>;
  /** The platform whose library the unqualified rendering holds. */
  platform?: string | undefined;
}

/** Top-level members that aren't listed here survive every write. The versions of texts are those agreed on "main". */
export interface SyncFile extends TextVersions {
  schemaVersion: typeof SCHEMA_VERSION;
  nodeId: string;
  hlc: Hlc;
  /** The installation and the folder that the node id was drawn for, as a hash. */
  home?: string | undefined;
  projectId?: string | undefined;
  /** That the files on disk belong to. */
  branch: string;
  branches: Record<string, BranchSlice>;
  notes?: Record<string, BranchNotes> | undefined;
  copy?: CopyNotes | undefined;
}

/** What is under way on a branch. Whoever finishes it takes its note back; a crash leaves it to the next pass. */
export interface BranchNotes {
  /** By platform and unit, as the bases are. */
  units?: Record<string, Record<string, UnitNote>>;
  /** What is being written into token documents, and what stood there. */
  tokenWrites?: TokenWrite[] | undefined;
  /** The token documents of which every change counts as an edit, by brand and layer. */
  tokenDocuments?: Record<string, TakenUpDocument>;
  /** For each text that is kept whole, the hash of what stood here when the cloud and this copy last agreed. */
  texts?: Record<string, string>;
  standing?: BranchStanding;
  /** Those texts as "main" had them when the branch last got all that they said. Empty for one that it lacked. */
  mainTexts?: Record<string, string>;
}

export interface TakenUpDocument {
  /** The groups that held nothing then. */
  placeholders: string[];
  stamp?: string | undefined;
  /** Also the tokens that groups have of their own were taken up. */
  hasGroupTokens?: boolean;
}

export interface TokenWrite {
  brand: string;
  layer: string;
  path: string;
  from: TokenOp['value'];
  to: TokenOp['value'];
}

export interface UnitNote {
  /** Sent, and perhaps taken. A head that equals it is this copy's own. */
  pushed?: UnitContent;
  /** The version that is being written onto the disk, and what stood there. */
  landing?: UnitContent & { version: number; from: UnitContent };
}

export interface UnitContent {
  files: Manifest;
  specSha: string | null;
}

/** What holds for the files on disk, whichever branch they belong to. */
export interface CopyNotes {
  /** The commit that git had checked out when the files were last looked at for a pass. */
  gitHead?: string;
  /** Changes with whatever git has put here since then. */
  gitIndex?: string | undefined;
  /** What was edited and not sent then. */
  seenEdits?: string[];
  /** Git has put older files on the disk, and nothing is sent until they are back. */
  isPaused?: boolean;
  /** The names of the units among them. */
  restored?: string[];
  /** The hash of what `corvalen.yml` said when the stylesheets last followed it. */
  settings?: string;
  /** What a sync has last put into each file in the folder of the specs. */
  takenSpecs?: Record<string, string | null>;
  /** The branch that is being put onto the disk. */
  checkout?: string;
}

/** Undefined for whatever can't be read: then nothing counts as synced yet, which costs a full pull. */
export function readSyncFile(path: string): SyncFile | undefined {
  try {
    const stamp = stampOf(statSync(path));
    const known = lastRead.get(path);
    if (known?.stamp === stamp) return known.file;
    const file = fileFrom(jsonRecord(readFileSync(path, 'utf8')));
    lastRead.set(path, { stamp, file });
    return file;
  } catch {
    return undefined;
  }
}

function fileFrom(content: Record<string, unknown> | null): SyncFile | undefined {
  if (!content || !filledText(content.nodeId)) return undefined;
  const { schemaVersion, nodeId, hlc, projectId, configVersion } = content;
  const carried = { schemaVersion: SCHEMA_VERSION, nodeId, hlc };
  const branch = filledText(content.branch) ?? DEFAULT_BRANCH;
  const slices = fieldsOf(content.branches);
  const { passedOver, ...others } = content;
  const apart = isRecord(passedOver) ? (passedOver as Record<string, PassedOver>) : {};
  switch (schemaVersion) {
    case SCHEMA_VERSION:
      return {
        ...others,
        branch,
        branches: eachSlice(slices, (slice) => slice, apart),
        ...(isRecord(content.notes) && { notes: notesWithPassedOver(content.notes, slices, apart) }),
      } as unknown as SyncFile;
    case 2:
      return { ...carried, projectId, configVersion, branch, branches: eachSlice(slices, withRenderings) } as SyncFile;
    case 1:
      return {
        ...carried,
        branch: DEFAULT_BRANCH,
        branches: eachSlice({ [DEFAULT_BRANCH]: content }, withRenderings),
      } as SyncFile;
    default:
      return undefined;
  }
}

export function emptySlice(): BranchSlice {
  return { cursor: '', ops: [], outbox: [], renderings: {} };
}

function eachSlice(
  slices: object,
  read: (slice: Record<string, unknown>) => object,
  apart: Record<string, PassedOver> = {},
): Record<string, BranchSlice> {
  const known = filterMembers(fieldsOf(slices), isRecord) as Record<string, Record<string, unknown>>;
  return mapMembers(known, (slice, name) =>
    withPassedOver({ ...emptySlice(), ...read(slice) }, ownMember(apart, name)),
  );
}

/** The bases of before belong to the history without a platform. Dropped, every unit would be pushed as new. */
function withRenderings({ cursor, ops, outbox, platform, components = {} }: Record<string, unknown>): object {
  return { cursor, ops, outbox, platform, renderings: { [UNQUALIFIED_PLATFORM]: components } };
}

/** Takes no turn, as other files do: who changes this one reads, changes and writes without a pause for others. */
export function writeSyncFile(path: string, file: SyncFile): void {
  requireWritable(path);
  const temporary = `${path}.tmp`;
  const branches = mapMembers(file.branches, withoutPassedOver);
  const stored = {
    ...file,
    branches: mapMembers(branches, ({ slice }) => slice),
    passedOver: mapMembers(branches, ({ apart }) => apart),
  };
  mkdirSync(dirname(path), { recursive: true });
  // A temporary file left by a crash may have another mode.
  rmSync(temporary, { force: true });
  // `flush`, since a power cut may else leave it empty, and nothing agreed on.
  writeFileSync(temporary, JSON.stringify(stored), { mode: 0o600, flag: 'wx', flush: true });
  renameSync(temporary, path);
  lastRead.delete(path);
}

/**
 * The last content of each file. A pass asks for it many times, and with many tokens it takes long to read. Whoever gets it
 * changes nothing in it: others get the same.
 */
const lastRead = new Map<string, { stamp: string; file: SyncFile | undefined }>();
