import { useState } from 'react';
import { getBridge } from '../../bridge/shell.ts';
import { commitProjectOpen } from '../flows/open-project.ts';

/** Opens a folder as the project. The window then loads again, so a success has no end that could be seen here. */
export function useOpenProject() {
  const [opening, setOpening] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);

  const attempt = async (path: string | null, work: () => Promise<void>) => {
    setError(null);
    setOpening(path);
    try {
      await work();
    } catch (reason) {
      setOpening(null);
      setError((reason as Error).message);
    }
  };
  const open = (path: string) => attempt(path, () => commitProjectOpen(path));
  const choose = () =>
    attempt(null, async () => {
      const folder = await getBridge().selectDirectory();
      if (folder) await open(folder);
    });
  return { opening, error, open, choose };
}
