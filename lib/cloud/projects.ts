/*
 * Asks the control plane for the project list and turns each record in it into a CloudProject,
 * with null, false or a fallback for what wasn't sent.
 */
import type { CloudProject } from '../../common/project/cloud-projects.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import type { ControlPlaneAccess } from '../account/control-plane.ts';
import { listIn } from './answers.ts';
import { askProject } from './project-requests.ts';

/** The projects of the team that the session belongs to. */
export async function listCloudProjects(access: ControlPlaneAccess): Promise<CloudProject[]> {
  // Said for a refusal and for a reply without a list alike.
  const failure = 'Listing cloud projects failed';
  const { projects } = await askProject(access, '/api/projects', { failure, hidesReason: true });
  return listIn(projects, failure).filter(isRecord).map(toCloudProject);
}

function toCloudProject(sent: Record<string, unknown>): CloudProject {
  // Read first, because it also stands in for a missing name.
  const slug = filledText(sent.slug) ?? '';
  return {
    name: filledText(sent.name) ?? slug,
    slug,
    uuid: filledText(sent.uuid),
    checkoutAvailable: sent.checkout_available === true,
    checkoutUpdatedAt: filledText(sent.checkout_updated_at),
  };
}
