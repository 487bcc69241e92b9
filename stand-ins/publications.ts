/*
 * Adds publishing to an existing control plane. A client announces its files with their digests,
 * uploads the ones asked for, and finalizes, after which the site can be viewed. File contents are
 * stored by digest, while publications map only paths to digests, so equal content is held once.
 * Announcing, finalizing and asking for the latest publication need a session; uploading and
 * viewing don't.
 */
import { createHash, randomUUID } from 'node:crypto';
import { extname } from 'node:path';
import type { ControlPlane } from './control-plane.ts';

interface Publication {
  project: string;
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
 * Lets the control plane take Storybooks and show them, each at an address below a path. It asks for the files that it
 * doesn't hold yet, and knows the ids of its projects by their slugs.
 */
export function withPublications(plane: ControlPlane, projects: Record<string, string> = {}): ControlPlane {
  // Shared by all projects, so a file that hasn't changed since an earlier publication isn't asked
  // for again.
  const stored = new Map<string, Buffer>();
  const open = new Map<string, Publication>();
  // Holds one site per project. Finalizing replaces its whole file list, so paths that the new
  // publication lacks are no longer served.
  const live = new Map<string, { publishedAt: string; files: Map<string, string> }>();
  // A key that is no known slug stands for itself, so callers can pass an id directly.
  const uuidOf = (key: string) => projects[key] ?? key;

  plane.on('POST', /^\/api\/projects\/([^/]+)\/publications$/, (request, [key = '']) =>
    plane.signedIn(() => {
      const { files } = request.body as { files: { path: string; sha256: string }[] };
      const id = randomUUID();
      const project = uuidOf(decodeURIComponent(key));
      open.set(id, { project, files: new Map(files.map(({ path, sha256 }) => [path, sha256])) });
      const wanted = files.filter(({ sha256 }) => !stored.has(sha256));
      const uploads = wanted.map(({ path, sha256 }) => ({ path, url: `${plane.address}/storage/${sha256}` }));
      return { status: 201, body: { publication_id: id, uploads, project: { uuid: project } } };
    })(request),
  );
  plane.on('PUT', /^\/storage\/(\w+)$/, ({ bytes }, [sha256 = '']) => {
    // Keeps the rule that the rest relies on: every key is the lowercase hex SHA-256 of its bytes.
    // A mismatch stores nothing.
    if (createHash('sha256').update(bytes).digest('hex') !== sha256) return { status: 400 };
    stored.set(sha256, bytes);
    return {};
  });
  plane.on('POST', /^\/api\/publications\/([^/]+)\/finalize$/, (request, [id = '']) =>
    plane.signedIn(() => {
      const publication = open.get(id);
      // Goes live only when every announced digest has been stored. Until then the project's
      // previous site stays as it is, and finalizing can be tried again after the uploads.
      if (!publication || [...publication.files.values()].some((sha256) => !stored.has(sha256))) return { status: 409 };
      live.set(publication.project, { files: publication.files, publishedAt: new Date().toISOString() });
      return { body: { view_url: `${plane.address}/sites/${publication.project}/index.html` } };
    })(request),
  );
  plane.on('GET', /^\/api\/projects\/([^/]+)\/publications\/latest$/, (request, [key = '']) =>
    plane.signedIn(() => {
      const project = uuidOf(decodeURIComponent(key));
      const site = live.get(project);
      if (!site) return { body: { published: false } };
      const view_url = `${plane.address}/sites/${project}/index.html`;
      const { name: author } = plane.user;
      return { body: { published: true, published_at: site.publishedAt, author, storybook_public: false, view_url } };
    })(request),
  );
  plane.on('GET', /^\/sites\/([^/]+)\/(.+)$/, (_, [project = '', path = '']) => {
    // An unknown project and an unknown path both end in the 404 below. An empty file is still
    // served, since a Buffer without bytes is truthy.
    const bytes = stored.get(live.get(project)?.files.get(decodeURIComponent(path)) ?? '');
    const type = TYPES[extname(path)] ?? 'application/octet-stream';
    return bytes ? { headers: { 'content-type': type }, body: bytes } : { status: 404 };
  });
  // Returns the plane it was given, not a copy, so the call can wrap its creation.
  return plane;
}
