/** The bytes of files and specs, which the cloud keeps once a project, each under the SHA-256 of its content. */
import { withoutTrailingSlashes } from '../../common/text/web-addresses.ts';
import { isRecord } from '../../common/values/records.ts';
import { type ControlPlaneAccess, unanswered } from '../account/control-plane.ts';
import { blobSha, type Content, contentFrom } from '../files/content.ts';
import { sendableHeaders } from '../settings/sendable-headers.ts';
import { askProject, plainRefusal, projectPath, type TransportConfig } from './project-requests.ts';

export interface BlobRef {
  sha: string;
  /** In bytes. */
  size: number;
}

export interface BlobUpload {
  sha: string;
  /** Takes the bytes without any credentials. */
  url: string;
}

/** A large file may take long over a slow line, but not without anything moving. */
const IDLE_MS = 60_000;
/** More than any file that is sent. What is longer is cut, and so no longer what was asked for. */
const MAX_BYTES = 100 * 1024 * 1024;
const PIECE_BYTES = 64 * 1024;

/** Answers an address for each blob that the cloud doesn't hold yet. */
export async function prepareBlobs(config: TransportConfig, blobs: readonly BlobRef[]): Promise<BlobUpload[]> {
  if (blobs.length === 0) return [];
  const failure = 'Preparing blob upload failed';
  const request = { body: { blobs }, failure, hidesReason: true };
  const { uploads } = await askProject(config, projectPath(config, 'blobs', 'prepare'), request);
  if (!Array.isArray(uploads)) throw new Error(`${failure}: the server named no uploads.`);
  return uploads.filter((upload): upload is BlobUpload => isRecord(upload) && typeof upload.url === 'string');
}

export async function uploadBlob(
  access: ControlPlaneAccess,
  address: string,
  bytes: Uint8Array,
  idleMs?: number,
): Promise<void> {
  const status = await sendBytes(access, address, bytes, idleMs);
  if (!isSuccess(status)) throw refusal('Blob upload failed', status);
}

/** To an address that needs no credentials. Answers the status. */
export function sendBytes(
  { http = globalThis }: ControlPlaneAccess,
  address: string,
  bytes: Uint8Array,
  idleMs = IDLE_MS,
): Promise<number> {
  return whileMoving(new URL(address).origin, idleMs, async (signal, moved) => {
    // In pieces, since only they tell that something moves. Storages refuse a body whose length they aren't told.
    let at = 0;
    const body = new ReadableStream<Uint8Array>({
      pull(pieces) {
        moved();
        if (at >= bytes.length) pieces.close();
        else pieces.enqueue(Uint8Array.from(bytes.subarray(at, at + PIECE_BYTES)));
        at += PIECE_BYTES;
      },
    });
    const headers = { 'content-length': String(bytes.length) };
    const request = { method: 'PUT', headers, body, duplex: 'half' as const, signal };
    const response = await http.fetch(address, request);
    await response.body?.cancel();
    return response.status;
  });
}

/** Fails unless the bytes are those that the address names. A text has its byte-order mark where the file has one. */
export async function downloadBlob(config: TransportConfig, sha: string, idleMs?: number): Promise<Content> {
  const failure = 'Downloading blob failed';
  const bytes = await downloadUnchecked(config, sha, failure, idleMs);
  if (blobSha(bytes) !== sha) throw new Error(`${failure}: the cloud sent other content than was asked for.`);
  return contentFrom(bytes);
}

/** For whoever compares the bytes with what they have to be, and can say more of them. */
export async function downloadUnchecked(
  config: TransportConfig,
  sha: string,
  failure: string,
  idleMs?: number,
): Promise<Buffer> {
  const { status, bytes } = await receiveBytes(config, projectPath(config, 'blobs', sha), idleMs);
  if (!isSuccess(status)) throw refusal(failure, status);
  return bytes;
}

/** Of a path of the control plane, whatever it answers. */
export function receiveBytes(
  { controlPlaneUrl, token, http = globalThis }: ControlPlaneAccess,
  path: string,
  idleMs = IDLE_MS,
): Promise<{ status: number; bytes: Buffer }> {
  const address = withoutTrailingSlashes(controlPlaneUrl) + path;
  const headers = sendableHeaders({ authorization: `Bearer ${token}` });
  return whileMoving(controlPlaneUrl, idleMs, async (signal, moved) => {
    const response = await http.fetch(address, { headers, signal });
    const pieces: Uint8Array[] = [];
    let size = 0;
    for await (const piece of response.body ?? []) {
      moved();
      pieces.push(piece);
      size += piece.length;
      if (size > MAX_BYTES) break;
    }
    return { status: response.status, bytes: Buffer.concat(pieces) };
  });
}

async function whileMoving<Result>(
  address: string,
  idleMs: number,
  work: (signal: AbortSignal, moved: () => void) => Promise<Result>,
): Promise<Result> {
  const idle = new AbortController();
  const timer = setTimeout(() => idle.abort(new DOMException('Nothing moves', 'TimeoutError')), idleMs);
  try {
    return await work(idle.signal, () => timer.refresh());
  } catch (error) {
    throw unanswered(address, idle.signal.aborted ? idle.signal.reason : error);
  } finally {
    clearTimeout(timer);
  }
}

export const isSuccess = (status: number) => status >= 200 && status < 300;
const refusal = (failure: string, status: number) => plainRefusal({ status, fields: {} }, failure);
