/*
 * Declares how cloud projects are listed, checked out to a directory and published as snapshots,
 * which is work for the desktop app.
 */
import type { CheckedOutProject, CloudProject } from '../project/cloud-projects.ts';
import type { SnapshotPublication } from '../sync/snapshots.ts';
import { family, operation, outside } from './operation.ts';
import { flag, optional, record, text } from './shapes.ts';

const desktopOnly = outside.fails('Cloud project checkout is only available in the desktop app.');

/**
 * Outside the desktop app `syncProjectSnapshot` answers that nothing was published, where the
 * other two fail. Its whole argument is optional, so a call without one is valid.
 */
export const cloudProjects = family({
  getCloudProjects: operation<{ projects: CloudProject[] }>(desktopOnly),
  syncProjectSnapshot: operation<SnapshotPublication>(
    outside.answers({ published: false, reason: 'no_project' }),
  ).taking(optional(record({ isAfresh: optional(flag), isBackground: optional(flag) }))),
  checkoutCloudProject: operation<{ ok: true } & CheckedOutProject>(desktopOnly).taking(
    record({ project: optional(text), slug: optional(text), directory: text }),
  ),
});
