/*
 * Answers a signed-in request with the projects of its team, and leaves out `uuid` and the
 * checkout time where they are null, so a client meets a missing field and no null.
 */
import type { CloudServer } from './cloud-server.ts';

/** The list of a team's projects. */
export function serveProjects(cloud: CloudServer): void {
  cloud.on(
    'GET /api/projects',
    cloud.plane.signedIn(({ slug: team }) => {
      const projects = cloud.projects.filter((project) => project.team === team);
      return {
        body: {
          projects: projects.map(({ name, slug, uuid, publishedAt }) => ({
            name,
            slug,
            ...(uuid !== null && { uuid }),
            checkout_available: publishedAt !== null,
            ...(publishedAt !== null && { checkout_updated_at: publishedAt }),
          })),
        },
      };
    }),
  );
}
