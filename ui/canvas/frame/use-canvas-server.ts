import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { CanvasServerState } from '../../../common/canvas/server-state.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { getCanvasState, onCanvasEvent, startCanvas, stopCanvas } from '../../bridge/canvas.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { createTurns } from '../../store/store.ts';

const POLL_MS = 1000;

const STOPPED: CanvasServerState = { status: 'stopped', platformId: null, url: null, reason: null, logs: [] };

/**
 * Follows the server of the library's canvas and starts it as soon as it is wanted, again for each other library.
 * `platformKey` names the library. `restart` is for one that has failed or serves nothing good.
 */
export function useCanvasServer(isWanted: boolean, platformKey: string) {
  const [server, setServer] = useState(STOPPED);
  const [turn] = useState(createTurns);
  /** A server that dies again has a reason, which the designer has to see. */
  const hasComeBack = useRef(false);
  const status = useRef(server.status);
  useLayoutEffect(() => {
    status.current = server.status;
  }, [server.status]);

  const start = useCallback(
    async (isAnew = false) => {
      const isNewest = turn();
      setServer((now) => ({ ...now, status: 'starting', reason: null }));
      if (isAnew) await stopCanvas().catch(() => {});
      const answer = await startCanvas().catch((reason): CanvasServerState => {
        return { ...STOPPED, status: 'error', reason: failureText(reason) };
      });
      if (isNewest()) setServer(answer);
    },
    [turn],
  );
  const restart = useCallback(() => {
    hasComeBack.current = false;
    void start(true);
  }, [start]);

  useEffect(() => {
    if (!isDesktopShell()) return;
    // A server that starts anew stops first.
    return onCanvasEvent((state) => {
      const hasDied = status.current === 'running' && state.status === 'error';
      if (hasDied && !hasComeBack.current) {
        hasComeBack.current = true;
        void start();
        return;
      }
      setServer((now) => (now.status === 'starting' && state.status === 'stopped' ? now : state));
    });
  }, [start]);
  // Before the browser paints, so that what was served before never shows.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another library is another start
  useLayoutEffect(() => {
    hasComeBack.current = false;
    if (isWanted) void start();
  }, [isWanted, platformKey, start]);

  const isPolling = server.status === 'starting' && !isDesktopShell();
  useEffect(() => {
    if (!isPolling) return;
    const timer = setInterval(() => void getCanvasState().then(setServer, () => {}), POLL_MS);
    return () => clearInterval(timer);
  }, [isPolling]);
  return { server, restart };
}
