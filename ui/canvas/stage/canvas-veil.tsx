import { useEffect, useState } from 'react';
import { getCanvasState } from '../../bridge/canvas.ts';
import { Button } from '../../kit/kit.ts';
import { Waiting } from '../states/waiting.tsx';
import { ServerOutput } from './server-output.tsx';

/** A large library takes a while at its first start. */
const PATIENCE_MS = 15_000;
const LOOK_MS = 3000;

interface CanvasVeilProps {
  /** The canvas is served, and its page loads. */
  isServed: boolean;
  /** The page before stopped answering, and this one looks for the file that did it. */
  isSearching: boolean;
  onReload: () => void;
  onUseStorybook: () => void;
}

/**
 * Over a canvas that hasn't listed its stories yet. A page that can't load says nothing, so after a while the server's
 * output is shown, which then has the reason.
 */
export function CanvasVeil({ isServed, isSearching, onReload, onUseStorybook }: CanvasVeilProps) {
  const output = useOutputWhenLate(isServed);
  const loading = isSearching ? 'Finding the story file that stopped the canvas…' : 'Loading stories…';
  return (
    <Waiting label={isServed ? loading : 'Starting the canvas…'} isCover>
      {output && (
        <>
          <p role="status">This takes longer than usual.</p>
          <div className="canvas-stage__actions">
            <Button variant="secondary" size="small" onClick={onReload}>
              Reload the canvas
            </Button>
            <Button variant="tertiary" size="small" onClick={onUseStorybook}>
              Use the Storybook view
            </Button>
          </div>
          <ServerOutput lines={output} isOpen />
        </>
      )}
    </Waiting>
  );
}

function useOutputWhenLate(isServed: boolean): string[] | null {
  const [output, setOutput] = useState<string[] | null>(null);
  useEffect(() => {
    if (!isServed) return;
    let timer = setTimeout(look, PATIENCE_MS);
    let isWaiting = true;
    async function look() {
      const lines = await getCanvasState().then(
        ({ logs }) => logs,
        () => [],
      );
      if (!isWaiting) return;
      setOutput(lines);
      timer = setTimeout(look, LOOK_MS);
    }
    return () => {
      isWaiting = false;
      clearTimeout(timer);
      setOutput(null);
    };
  }, [isServed]);
  return output;
}
