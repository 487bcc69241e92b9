import { cloudProjects } from '../../common/contract/cloud-projects.ts';
import { client } from './client.ts';

export const getCloudProjects = client(cloudProjects.getCloudProjects);
