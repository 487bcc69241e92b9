import { agentRun } from '../../agent/run.ts';
import { replacedFiles, tellReplacedFiles } from '../../workspace/library-files.ts';
import { loadPlatforms, platforms } from '../../workspace/platforms.ts';
import { reloadArtifact } from './documents.ts';

/** Keeps what is in hand true to the disk. Answers how to end that. */
export function followReplacedFiles(): () => void {
  window.addEventListener('focus', takeOverPlatforms);
  const stop = replacedFiles.subscribe(() => {
    void loadPlatforms();
    void reloadArtifact();
  });
  return () => {
    stop();
    window.removeEventListener('focus', takeOverPlatforms);
  };
}

/** Which platform is active stands in a file of the project: git in a terminal may have brought another one. */
export async function takeOverPlatforms(): Promise<void> {
  const { active } = platforms.get();
  await loadPlatforms();
  if (platforms.get().active !== active && !agentRun.get().isRunning) tellReplacedFiles();
}
