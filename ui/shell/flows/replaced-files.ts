import { replacedFiles } from '../../workspace/library-files.ts';
import { loadPlatforms } from '../../workspace/platforms.ts';
import { reloadArtifact } from './documents.ts';

/** Keeps what is in hand true to the disk. Answers how to end that. */
export function followReplacedFiles(): () => void {
  return replacedFiles.subscribe(() => {
    void loadPlatforms();
    void reloadArtifact();
  });
}
