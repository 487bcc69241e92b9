/*
 * Lists, adopts and removes platforms on the units that each branch keeps under a platform key.
 * Until adoption that key is the empty one; adoption sets the project's `defaultPlatform` and
 * rekeys every branch. Later calls, and `renderingOf`, read only whether that field is null to
 * tell the two states apart.
 */
import { platformId } from '../../common/contract/shapes.ts';
import type { CloudProject } from './cloud-project.ts';
import { type CloudServer, exactly, refusal } from './cloud-server.ts';

/**
 * The platforms of a project's libraries. Until one adopts it, the history has no platform, and which one a request
 * names is ignored; afterwards a request that names none means the one that adopted it.
 */
export function servePlatforms(cloud: CloudServer): void {
  cloud.onBranch('GET /platforms', ({ project, branch }) => ({
    body: {
      platforms: [...branch.units]
        .filter(([platform, units]) => platform !== '' && [...units.values()].some(({ head }) => head))
        .map(([platform]) => platform),
      ...adoption(project),
    },
  }));

  cloud.onProject('POST /platforms/adopt', ({ project, body }) => {
    const { platform } = exactly<{ platform: string }>(body, { platform: platformId });
    // A second adoption changes nothing and answers with the platform that was adopted first.
    if (project.defaultPlatform === null) {
      project.defaultPlatform = platform;
      // All branches have to move together, because the default belongs to the project and
      // `renderingOf` stops giving the empty key to requests that name no platform.
      for (const { units } of project.branches.values()) {
        const unqualified = units.get('');
        if (unqualified) units.set(platform, unqualified);
        units.delete('');
      }
    }
    return { body: adoption(project) };
  });

  cloud.onProject('DELETE /platforms/:id', ({ project, names: [id = ''] }) => {
    if (project.defaultPlatform === null) {
      return refusal(409, 'not_multi_platform', 'This project keeps a single library, which can’t be removed.');
    }
    if (project.defaultPlatform === id) {
      return refusal(409, 'default_platform', `${id} is the project’s default platform and can’t be removed.`);
    }
    const units = [...project.branches.values()].flatMap((branch) => [...(branch.units.get(id)?.values() ?? [])]);
    const removed = units.filter(({ head }) => head);
    // The unit stays in its map and loses only its head, so the listing skips it and a repeated
    // removal counts 0.
    for (const unit of removed) unit.head = null;
    return { body: { removed: removed.length } };
  });
}

export function renderingOf({ defaultPlatform }: CloudProject, asked: string | undefined): string {
  // With the default `web`, an absent `asked` gives `web` and `ios` gives `ios`; before adoption
  // both give the empty key.
  return defaultPlatform === null ? '' : (asked ?? defaultPlatform);
}

function adoption({ defaultPlatform }: CloudProject) {
  return { multi_platform: defaultPlatform !== null, default_platform: defaultPlatform };
}
