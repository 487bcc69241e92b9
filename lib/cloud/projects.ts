import type { CloudProject } from '../../common/project/cloud-projects.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import type { ControlPlaneAccess } from '../account/control-plane.ts';
import { askProject } from './project-requests.ts';

/** The projects of the team that the session belongs to. */
export async function listCloudProjects(access: ControlPlaneAccess): Promise<CloudProject[]> {
  const request = { failure: 'Listing cloud projects failed', hidesReason: true };
  const { projects } = await askProject(access, '/api/projects', request);
  // The page of a proxy is no list.
  if (!Array.isArray(projects)) throw new Error(`${request.failure}: the cloud sent no list.`);
  return projects.filter(isRecord).map(toCloudProject);
}

function toCloudProject(sent: Record<string, unknown>): CloudProject {
  const slug = filledText(sent.slug) ?? '';
  return {
    name: filledText(sent.name) ?? slug,
    slug,
    uuid: filledText(sent.uuid),
    checkoutAvailable: sent.checkout_available === true,
    checkoutUpdatedAt: filledText(sent.checkout_updated_at),
  };
}
