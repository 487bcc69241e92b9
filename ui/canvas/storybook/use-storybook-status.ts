import { useEffect, useState } from 'react';
import { MAX_STORYBOOK_LOGS, type StorybookEvent, type StorybookState } from '../../../common/canvas/storybook.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import {
  getStorybookStatus,
  onStorybookEvent,
  startStorybookProcess,
  stopStorybookProcess,
} from '../../bridge/storybook.ts';

export interface FollowedStorybook extends StorybookState {
  /** Both fail with what is in the way, and do nothing in an ordinary browser. */
  start(): Promise<void>;
  stop(): Promise<void>;
}

/** Follows the project's Storybook server. Outside the desktop shell it counts as stopped. */
export function useStorybookStatus(): FollowedStorybook {
  const [state, setState] = useState<StorybookState>({ status: 'stopped', platformId: null, logs: [] });
  useEffect(() => {
    if (!isDesktopShell()) return;
    let isFollowing = true;
    const unsubscribe = onStorybookEvent((event) => setState((now) => afterEvent(now, event)));
    getStorybookStatus().then(
      // What came before this answer is part of it.
      ({ status, platformId = null, logs }) => isFollowing && setState({ status, platformId, logs }),
      () => {},
    );
    return () => {
      isFollowing = false;
      unsubscribe();
    };
  }, []);
  return { ...state, start, stop };
}

function afterEvent(now: StorybookState, event: StorybookEvent): StorybookState {
  if (event.type === 'log') {
    return event.message ? { ...now, logs: [...now.logs, event.message].slice(-MAX_STORYBOOK_LOGS) } : now;
  }
  const { status, platformId = now.platformId } = event;
  return { status, platformId, logs: status === 'stopped' ? [] : now.logs };
}

async function start(): Promise<void> {
  if (isDesktopShell()) await startStorybookProcess();
}

async function stop(): Promise<void> {
  if (isDesktopShell()) await stopStorybookProcess();
}
