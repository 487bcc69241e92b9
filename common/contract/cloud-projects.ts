import type { CheckedOutProject, CloudProject } from '../project/cloud-projects.ts';
import type { Background, SnapshotPublication } from '../sync/snapshots.ts';
import { family, operation, outside } from './operation.ts';
import { flag, optional, record, text } from './shapes.ts';

const desktopOnly = outside.fails('Cloud project checkout is only available in the desktop app.');

export const cloudProjects = family({
  getCloudProjects: operation<void, { projects: CloudProject[] }>(desktopOnly),
  syncProjectSnapshot: operation<({ isAfresh?: boolean } & Background) | undefined, SnapshotPublication>(
    outside.answers({ published: false, reason: 'no_project' }),
    optional(record({ isAfresh: optional(flag), isBackground: optional(flag) })),
  ),
  checkoutCloudProject: operation<
    { project?: string; slug?: string; directory: string },
    { ok: true } & CheckedOutProject
  >(desktopOnly, record({ project: optional(text), slug: optional(text), directory: text })),
});
