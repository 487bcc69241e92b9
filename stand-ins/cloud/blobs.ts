/*
 * Keeps the content of files for a project, each under its SHA-256, and moves it in two steps.
 * Preparing compares the hashes with `project.blobs` and notes an upload under a random id in
 * `cloud.uploads`. A PUT to that id finds the note, checks the bytes against it and puts them into
 * the project, from where a GET by hash reads them.
 */
import { createHash, randomUUID } from 'node:crypto';
import { listOf, number, type Shape } from '../../common/contract/shapes.ts';
import { type CloudServer, exactly, refusal, type Upload } from './cloud-server.ts';

export interface SentBlob {
  sha: string;
  size: number;
}

export const sha: Shape<string> = (value, name) => {
  if (!/^[\da-f]{64}$/.test(String(value))) throw new Error(`${name} has to be a SHA-256 in lower-case hex.`);
};

export const blob: Shape<SentBlob> = (value) => void exactly<SentBlob>(value, { sha, size: number });

/** Answers an address that takes the content, for each that the project lacks. */
export function openUploads<Sent extends SentBlob>(
  cloud: CloudServer,
  { project, studio }: Pick<Upload, 'project' | 'studio'>,
  blobs: Sent[],
): (Sent & { url: string })[] {
  // Content that the project already holds gets no address, so a client that has nothing new
  // receives an empty list.
  const lacking = blobs.filter((asked) => !project.blobs.has(asked.sha));
  return lacking.map((asked) => {
    const id = randomUUID();
    // The later PUT brings no session, so the note has to hold all that it needs: what to expect,
    // and which project and studio it is for.
    cloud.uploads.set(id, { sha: asked.sha, size: asked.size, project, studio });
    return { ...asked, url: `${cloud.address}/uploads/${id}?signature=${randomUUID()}` };
  });
}

/** The content of files, and a storage of its own that takes them at addresses which need no session. */
export function serveBlobs(cloud: CloudServer): void {
  const { uploads } = cloud;

  cloud.onProject('POST /blobs/prepare', ({ project, body, studio }) => {
    const { blobs } = exactly<{ blobs: SentBlob[] }>(body, { blobs: listOf(blob) });
    if (blobs.length === 0) throw new Error('There is nothing to prepare.');
    const lacking = openUploads(cloud, { project, studio }, blobs);
    // The size stays out of the answer, since the client sent it.
    return { body: { uploads: lacking.map(({ sha, url }) => ({ sha, url })) } };
  });

  // The studio is found through the upload that the last part of the path names. An unknown id
  // gives an empty name and is answered with 403.
  cloud.on(
    'PUT /uploads/:id',
    ({ headers, bytes }, [id = '']) => {
      const upload = uploads.get(id);
      if (!upload) return { status: 403 };
      // A storage takes the signature or a session, never both, and wants to know the length beforehand.
      if (headers.authorization || headers['content-type']) return { status: 400 };
      if (headers['content-length'] === undefined) return { status: 411 };
      // Both length and digest must be as announced, so `project.blobs` never gets bytes from here
      // under a hash that isn't theirs.
      const isWhole = bytes.length === upload.size && createHash('sha256').update(bytes).digest('hex') === upload.sha;
      if (!isWhole) return { status: 400 };
      upload.project.blobs.set(upload.sha, bytes);
      return {};
    },
    { studioOf: ({ path }) => uploads.get(path.split('/').at(-1) ?? '')?.studio ?? '' },
  );

  cloud.onProject(
    'GET /blobs/:sha',
    ({ project, names: [name = ''] }) => {
      const bytes = project.blobs.get(name);
      return bytes ? { body: bytes } : refusal(404, 'blob_not_found', 'This project has no such content.');
    },
    { sendsBytes: true },
  );
}
