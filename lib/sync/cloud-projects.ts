/*
 * Asks the control plane for the team's projects with the account's token, and turns each record
 * into a `CloudProject`, so that callers don't meet the field names of the wire.
 */
import type { CloudProject } from '../../common/cloud-projects.ts';
import { filledText } from '../../common/filled-text.ts';
import { isRecord } from '../../common/records.ts';
import { accountAccess } from '../account/control-plane.ts';

/** The projects of the team that the session belongs to. */
export async function getCloudProjects(): Promise<{ projects: CloudProject[] }> {
  const { address, token } = await accountAccess('Sign in to Corvalen to use cloud projects.');
  const response = await fetch(`${address}/api/projects`, {
    headers: { authorization: `Bearer ${token}`, accept: 'application/json' },
  });
  if (!response.ok) throw new Error(`Listing cloud projects failed (${response.status})`);
  const { projects } = (await response.json()) as { projects?: unknown };
  // An answer without a list counts as no projects, and entries that are no records are dropped.
  return { projects: Array.isArray(projects) ? projects.filter(isRecord).map(toCloudProject) : [] };
}

function toCloudProject(sent: Record<string, unknown>): CloudProject {
  // The slug also stands in for a missing name. `checkout_available` has to be exactly `true`;
  // "true" or 1 counts as false.
  const slug = filledText(sent.slug) ?? '';
  return {
    name: filledText(sent.name) ?? slug,
    slug,
    uuid: filledText(sent.uuid),
    checkoutAvailable: sent.checkout_available === true,
    checkoutUpdatedAt: filledText(sent.checkout_updated_at),
  };
}
