/*
 * Speaks to the control plane for one project: JSON requests, the download of a blob as text, and
 * the upload of contents. Contents go by the SHA-256 of their bytes, so the cloud can tell from
 * the hashes which it lacks, and only those are sent. Failed requests throw with their status.
 */
import { createHash } from 'node:crypto';

export interface CloudAccess {
  controlPlaneUrl: string;
  token: string;
  projectKey: string;
}

export interface Cloud {
  /**
   * A response with the status given as borne is returned like a successful one, so the caller can
   * read its body instead of catching an error.
   */
  json: <Answer>(method: string, path: string, body?: object, borne?: number) => Promise<Answer>;
  text: (sha: string) => Promise<string>;
  /** Sends those that the cloud lacks, and answers how a version names them all. */
  store: (contents: Iterable<string | Buffer>) => Promise<{ sha: string; size: number }[]>;
}

export const shaOf = (content: string | Buffer) => createHash('sha256').update(content).digest('hex');

export function openCloud({ controlPlaneUrl, token, projectKey }: CloudAccess): Cloud {
  const project = `${controlPlaneUrl}/api/projects/${encodeURIComponent(projectKey)}`;
  const authorization = `Bearer ${token}`;
  async function json<Answer>(method: string, path: string, body?: object, borne?: number): Promise<Answer> {
    const headers = { authorization, accept: 'application/json', ...(body && { 'content-type': 'application/json' }) };
    const response = await fetch(project + path, { method, headers, ...(body && { body: JSON.stringify(body) }) });
    if (response.ok || response.status === borne) return (await response.json()) as Answer;
    throw new Error(`${method} ${path} failed (${response.status}): ${await response.text()}`);
  }
  return {
    json,
    text: async (sha) => {
      const response = await fetch(`${project}/blobs/${sha}`, { headers: { authorization } });
      if (!response.ok) throw new Error(`Downloading blob failed (${response.status})`);
      return response.text();
    },
    store: async (contents) => {
      // Keyed by hash, so equal contents are named and sent once. The size is that of the buffer,
      // in bytes: "é" counts 2, not 1.
      const bySha = new Map([...contents].map((content) => [shaOf(content), Buffer.from(content as string)]));
      const blobs = [...bySha].map(([sha, { length: size }]) => ({ sha, size }));
      if (blobs.length === 0) return blobs;
      const { uploads } = await json<{ uploads: { sha: string; url: string }[] }>('POST', '/blobs/prepare', { blobs });
      for (const { sha, url } of uploads) {
        // The address comes from the prepare request, and the bearer token isn't sent along to it.
        const response = await fetch(url, { method: 'PUT', body: new Uint8Array(bySha.get(sha) as Buffer) });
        if (!response.ok) throw new Error(`Blob upload failed (${response.status})`);
      }
      return blobs;
    },
  };
}
