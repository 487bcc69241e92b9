import { SYSTEM_GUIDANCE_FILENAME } from '../../common/project/system-guidance.ts';
import type { TextKind } from '../../common/sync/branches.ts';
import { PROJECT_DOCS } from '../../common/sync/unit-names.ts';
import { CORVALEN_CONFIG_FILENAME } from './corvalen-config.ts';

/** What teammates get as whole texts, by its place in the project. */
export const TEXT_FILES: Record<TextKind, string> = {
  config: CORVALEN_CONFIG_FILENAME,
  guidance: SYSTEM_GUIDANCE_FILENAME,
};

/** What lies at a project's root for the project itself, and for no library, not even for one that lies there. */
export const ROOT_FILES: readonly string[] = ['.corvalen', ...Object.values(TEXT_FILES), ...PROJECT_DOCS];
