import { cloudProjects } from '../common/contract/cloud-projects.ts';
import { accountAccess } from '../lib/account/control-plane.ts';
import { listCloudProjects } from '../lib/cloud/projects.ts';
import { serve } from './serve.ts';

export const registerCloudProjectHandlers = () =>
  serve(cloudProjects, {
    getCloudProjects: async () => ({
      projects: await listCloudProjects(await accountAccess('Sign in to Corvalen to use cloud projects.')),
    }),
  });
