import type { CloudProject } from '../project/cloud-projects.ts';
import { family, operation, outside } from './operation.ts';

const desktopOnly = outside.fails('Cloud project checkout is only available in the desktop app.');

export const cloudProjects = family({
  getCloudProjects: operation<void, { projects: CloudProject[] }>(desktopOnly),
});
