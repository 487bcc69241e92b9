/*
 * Calls the cloud project operations, turning plain arguments into the requests they take.
 */
import { cloudProjects } from '../../common/contract/cloud-projects.ts';
import type { CloudProject } from '../../common/project/cloud-projects.ts';
import { client } from './client.ts';

export const getCloudProjects = client(cloudProjects.getCloudProjects);
export const syncProjectSnapshot = client(
  cloudProjects.syncProjectSnapshot,
  (how: { isAfresh: boolean; isBackground: boolean }) => how,
);
/**
 * `project` carries the uuid if there is one and falls back to the slug, so a project without a
 * uuid can still be named; `slug` is sent either way.
 */
export const checkoutCloudProject = client(
  cloudProjects.checkoutCloudProject,
  ({ uuid, slug }: Pick<CloudProject, 'uuid' | 'slug'>, directory: string) => ({
    project: uuid ?? slug,
    slug,
    directory,
  }),
);
