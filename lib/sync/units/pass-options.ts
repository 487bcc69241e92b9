import type { ComponentTransport } from '../../cloud/components.ts';
import type { ReplacedCopies } from '../state/replaced-copies.ts';
import type { SyncIndex } from '../sync-state.ts';
import type { SyncUnitFiles } from './component-files.ts';
import type { SpecFiles } from './unit-specs.ts';

export interface UnitPassOptions {
  /** The state of one branch and one platform. */
  index: SyncIndex;
  library: Library;
  /** Says where the library's files lie once its `platform.yml` has changed. */
  reopen?: () => Promise<Library>;
  transport: ComponentTransport;
  newNodeId: () => string;
  platform: string;
  /** The platform's own history, not the one from before platforms had names. */
  isQualified?: boolean;
  /** Said of every version that is sent. */
  summary?: string | undefined;
  copies: ReplacedCopies;
  now?: (() => number) | undefined;
  /** For a pass over some of the units. */
  only?: (name: string) => boolean;
}

/** One platform's library on this disk. */
export interface Library {
  files: SyncUnitFiles;
  /** Left out where specs are not to be touched. */
  specs?: SpecFiles | undefined;
}
