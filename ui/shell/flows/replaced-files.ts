import { agentRun } from '../../agent/run.ts';
import { oneAtATime } from '../../store/one-at-a-time.ts';
import { followProject, replacedFiles } from '../../workspace/library-files.ts';
import { loadPlatforms } from '../../workspace/platforms.ts';
import { refreshFiles, reloadArtifact } from './documents.ts';
import { refreshSpec } from './open-spec.ts';

/** Keeps what is in hand true to the disk. Answers how to end that. */
export function followReplacedFiles(): () => void {
  window.addEventListener('focus', comeBack);
  const stop = replacedFiles.subscribe(() => {
    void loadPlatforms();
    // The spec then shows again what couldn't be saved of it.
    void reloadArtifact().then(refreshSpec);
  });
  const stopReading = followProject(oneAtATime(refreshFiles));
  return () => {
    stop();
    stopReading();
    window.removeEventListener('focus', comeBack);
  };
}

/** Which platform is active stands in a file of the project: git in a terminal may have brought another one. */
function comeBack(): void {
  // Another platform would put an end to the run.
  if (!agentRun.get().isRunning) void loadPlatforms();
}
