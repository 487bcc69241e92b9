import { expect, onTestFinished, test, vi } from 'vitest';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { storeBlob } from '../../stand-ins/cloud/cloud-project.ts';
import type { HttpClient } from '../account/control-plane.ts';
import { blobSha } from '../files/content.ts';
import { downloadBlob, prepareBlobs, uploadBlob } from './blobs.ts';

async function connected() {
  const cloud = await freshCloud();
  const project = cloud.addProject({ slug: 'northwind-ui' });
  const token = cloud.openStudio('Mira Okafor');
  return { cloud, project, config: { controlPlaneUrl: cloud.address, token, projectKey: project.slug } };
}

test('only what the cloud lacks is sent, and comes back byte by byte', async () => {
  const { cloud, project, config } = await connected();
  // A byte-order mark and an empty file are easily lost on the way. The third text has 100,000
  // letters but 200,000 bytes, so its size must be counted in bytes, and it goes out in four
  // pieces of at most 65,536 bytes.
  const texts = ['\uFEFFwith a mark', '', 'é'.repeat(100_000)];
  const blobs = texts.map((text) => ({ sha: blobSha(text), size: Buffer.byteLength(text) }));
  storeBlob(project, 'here already');
  const uploads = await prepareBlobs(config, [...blobs, { sha: blobSha('here already'), size: 12 }]);
  expect(uploads.map(({ sha }) => sha)).toEqual(blobs.map(({ sha }) => sha));
  // Texts are matched to addresses by place, which holds only because the order was checked just
  // before.
  for (const [place, { url }] of uploads.entries()) await uploadBlob(config, url, Buffer.from(texts[place] ?? ''));
  expect(await Promise.all(blobs.map(({ sha }) => downloadBlob(config, sha)))).toEqual(texts);

  const { length } = cloud.plane.received;
  // An empty list is answered without asking the cloud, so the number of requests it has received
  // stays the same.
  expect(await prepareBlobs(config, [])).toEqual([]);
  expect(cloud.plane.received).toHaveLength(length);
  await expect(uploadBlob(config, String(uploads[0]?.url), Buffer.from('other'))).rejects.toThrow(
    'Blob upload failed (400)',
  );
  await expect(downloadBlob(config, blobSha('nothing'))).rejects.toThrow('Downloading blob failed (404)');
});

test('content that is not what its address names is refused', async () => {
  const { cloud, config } = await connected();
  cloud.hinder('GET /blobs/:sha', () => ({ body: 'other' }));
  await expect(downloadBlob(config, blobSha('asked for'))).rejects.toThrow('the cloud sent other content');
});

test('a transfer may take long, but not while nothing moves', async () => {
  const { cloud, project, config } = await connected();
  const letters = [...'slow but sure'];
  const sha = storeBlob(project, letters.join(''));
  // Only the timers behind the idle limit are faked; promises and streams run on as usual. The
  // real ones come back even if an expectation fails midway.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const slowly: HttpClient = {
    async fetch(_, { signal }) {
      const pull = (pieces: ReadableStreamDefaultController<Uint8Array>) => {
        // Thirteen letters and the closing pull take 14 × 300 = 4200 ms against a limit of 400. It
        // passes only because each piece restarts the limit; otherwise the second pull, at 600 ms,
        // would find the signal aborted.
        vi.advanceTimersByTime(300);
        signal?.throwIfAborted();
        const letter = letters.shift();
        if (letter) pieces.enqueue(Buffer.from(letter));
        else pieces.close();
      };
      // Nothing is sent ahead: each piece is asked for once the one before has come.
      return new Response(new ReadableStream({ pull }, { highWaterMark: 0 }));
    },
  };
  expect(await downloadBlob({ ...config, http: slowly }, sha, 400)).toBe('slow but sure');
  vi.useRealTimers();
  // This answer never comes, so only the limit of 50 ms can end the wait, and that needs the real
  // clock back.
  cloud.hinder('*', () => new Promise(() => {}));
  await expect(downloadBlob(config, sha, 50)).rejects.toThrow('did not answer in time');
  await expect(uploadBlob(config, `${cloud.address}/uploads/1`, Buffer.from('x'), 50)).rejects.toThrow('in time');
});
