import type { ControlPlane } from './control-plane.ts';

/** A project as the control plane sends it. */
export interface SentProject {
  name: string;
  slug: string;
  uuid?: string;
  checkout_available: boolean;
  checkout_updated_at?: string;
}

/** Gives the control plane its list of projects, by the slug of the team that they belong to. */
export function withCloudProjects(plane: ControlPlane, projects: Record<string, SentProject[]>): ControlPlane {
  return plane.on(
    'GET',
    '/api/projects',
    plane.signedIn(({ slug }) => ({ body: { projects: projects[slug] ?? [] } })),
  );
}
