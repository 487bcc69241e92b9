/*
 * Streams a release archive to disk and hashes each chunk on the way, so nothing has to be read
 * back. Size and digest are judged only after the last chunk: until `download` resolves, the
 * target must not be used, and a failure leaves it for the caller to remove.
 */
import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import type { ReleaseFile, UpdaterEvent } from '../../common/desktop/updates.ts';
import { type FeedSettings, fetchFile } from './release-feed.ts';

const BETWEEN_REPORTS_MS = 250;
/** A connection that brings nothing for so long is given up. */
const SILENCE_MS = 60_000;

export type Progress = Extract<UpdaterEvent, { type: 'progress' }>;

/** Fails unless the file arrives whole and is the one that the feed describes. */
export async function download(
  file: ReleaseFile,
  target: string,
  feed: FeedSettings,
  onProgress: (progress: Progress) => void,
): Promise<void> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(new Error('The download came to a halt.')), SILENCE_MS);
  const output = await open(target, 'w');
  try {
    const response = await fetchFile(file, feed, silence.signal);
    const digest = createHash('sha512');
    const report = progressReports(file.size, onProgress);
    let transferred = 0;
    for await (const chunk of response.body ?? []) {
      // The limit runs from chunk to chunk, not over the whole download, so a slow connection may
      // take as long as it needs.
      timer.refresh();
      transferred += chunk.length;
      // Stops before the write, so no more than `file.size` bytes reach the disk; the larger count
      // then fails the check below.
      if (transferred > file.size) break;
      digest.update(chunk);
      await output.writeFile(chunk);
      report(transferred);
    }
    if (transferred !== file.size || digest.digest('base64') !== file.sha512) {
      throw new Error('The downloaded release is not the one that the feed describes.');
    }
  } finally {
    clearTimeout(timer);
    silence.abort();
    await output.close();
  }
}

function progressReports(total: number, onProgress: (progress: Progress) => void): (transferred: number) => void {
  const start = performance.now();
  let last = Number.NEGATIVE_INFINITY;
  return (transferred) => {
    const now = performance.now();
    // The first chunk and the one that completes the file are reported whatever the time.
    if (now - last < BETWEEN_REPORTS_MS && transferred < total) return;
    last = now;
    // 5,000,000 bytes after 2,000 ms give 2,500,000.
    const bytesPerSecond = Math.round((transferred / Math.max(1, now - start)) * 1000);
    onProgress({ type: 'progress', percent: (transferred / total) * 100, bytesPerSecond, transferred, total });
  };
}
