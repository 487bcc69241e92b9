import { cloudProjects } from '../common/contract/cloud-projects.ts';
import { getCloudProjects } from '../lib/cloud/projects.ts';
import { serve } from './serve.ts';

export const registerCloudProjectHandlers = () => serve(cloudProjects, { getCloudProjects });
