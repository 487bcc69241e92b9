/*
 * Takes a site in three steps: a publication declares its files by path and digest, the contents
 * that are still wanted are uploaded, and finalizing puts the site live. Contents are kept by
 * digest and shared by all projects, while `open` holds the declared publications and `live` the
 * current site of each project. Visitors see nothing of a publication before it is finalized.
 */
import { createHash, randomUUID } from 'node:crypto';
import { extname } from 'node:path';
import type { CloudProject } from './cloud-project.ts';
import type { CloudServer } from './cloud-server.ts';

interface Publication {
  project: CloudProject;
  /** The digest of each file, by its path. */
  files: Map<string, string>;
}

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
};

/**
 * Takes projects' Storybooks and shows them, each at an address below a path. It asks for the files that it doesn't hold
 * yet. A project that the team doesn't have yet is created by its first publication.
 */
export function servePublications(cloud: CloudServer): void {
  const { plane } = cloud;
  const stored = new Map<string, Buffer>();
  const open = new Map<string, Publication>();
  const live = new Map<CloudProject, { publishedAt: string; files: Map<string, string> }>();
  const siteOf = ({ slug }: CloudProject) => `${cloud.address}/sites/${slug}/index.html`;

  cloud.on('POST /api/projects/:key/publications', (request, [slug = '']) =>
    plane.signedIn(({ slug: team }) => {
      const { files, project_name: name = slug } = request.body as {
        files: { path: string; sha256: string }[];
        project_name?: string;
      };
      const project = cloud.findProject(team, slug) ?? cloud.addProject({ slug, name, team });
      const id = randomUUID();
      open.set(id, { project, files: new Map(files.map(({ path, sha256 }) => [path, sha256])) });
      // Only the digest counts, so content that another path or project has uploaded isn't asked
      // for again. Two paths with the same new content are both listed, with the same address.
      const wanted = files.filter(({ sha256 }) => !stored.has(sha256));
      const uploads = wanted.map(({ path, sha256 }) => ({ path, url: `${cloud.address}/storage/${sha256}` }));
      return { status: 201, body: { publication_id: id, uploads, project: { uuid: project.uuid } } };
    })(request),
  );
  cloud.on('PUT /storage/:sha256', ({ bytes }, [sha256 = '']) => {
    // The address is the digest, so bytes that hash to another one are refused; otherwise a later
    // publication would skip an upload and show the wrong content.
    if (createHash('sha256').update(bytes).digest('hex') !== sha256) return { status: 400 };
    stored.set(sha256, bytes);
    return {};
  });
  cloud.on('POST /api/publications/:id/finalize', (request, [id = '']) =>
    plane.signedIn(() => {
      const publication = open.get(id);
      // A publication with contents outstanding stays open, so the client can upload the rest and
      // finalize again.
      if (!publication || [...publication.files.values()].some((sha256) => !stored.has(sha256))) return { status: 409 };
      // This replaces the project's former site as a whole: a path that the new one doesn't
      // declare is gone.
      live.set(publication.project, { files: publication.files, publishedAt: new Date(cloud.now()).toISOString() });
      return { body: { view_url: siteOf(publication.project) } };
    })(request),
  );
  cloud.onProject('GET /publications/latest', ({ project }) => {
    const site = live.get(project);
    if (!site) return { body: { published: false } };
    const { name: author } = plane.user;
    const { publishedAt: published_at } = site;
    return { body: { published: true, published_at, author, storybook_public: false, view_url: siteOf(project) } };
  });
  plane.on('GET', /^\/sites\/([^/]+)\/(.+)$/, (_, [slug = '', path = '']) => {
    const site = [...live].find(([project]) => project.slug === slug)?.[1];
    // Files are looked up by their declared path, so the address is decoded first: `a%20b.js`
    // finds `a b.js`.
    const bytes = stored.get(site?.files.get(decodeURIComponent(path)) ?? '');
    const type = TYPES[extname(path)] ?? 'application/octet-stream';
    return bytes ? { headers: { 'content-type': type }, body: bytes } : { status: 404 };
  });
}
