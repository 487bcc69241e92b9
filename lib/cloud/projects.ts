import type { CloudProject } from '../../common/project/cloud-projects.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { accountAccess, requestControlPlane, TransportError } from '../account/control-plane.ts';

/** The projects of the team that the session belongs to. */
export async function getCloudProjects(): Promise<{ projects: CloudProject[] }> {
  const access = await accountAccess('Sign in to Corvalen to use cloud projects.');
  const reply = await requestControlPlane(access, '/api/projects');
  if (!reply.ok) throw new TransportError(`Listing cloud projects failed (${reply.status})`, reply);
  const { projects } = reply.fields;
  return { projects: Array.isArray(projects) ? projects.filter(isRecord).map(toCloudProject) : [] };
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
