/** Hears of teammates' changes to the open project, so that nobody has to wait for the next pass. */
import type { RealtimeEvent, RealtimeStart } from '../../common/sync/realtime.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { controlPlaneAccess } from '../account/control-plane.ts';
import { resolveCloudProjectKey } from '../cloud/folder-project.ts';
import { fetchRealtimeConfig, RealtimeClient } from '../cloud/realtime.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { getProjectRoot } from '../settings/settings-store.ts';
import { indexPath, SyncIndex } from './sync-state.ts';

export interface Nudges {
  /** Takes the place of an earlier connection. The latest start or stop counts, however long each takes. */
  start(): Promise<RealtimeStart>;
  stop(): void;
}

export function openNudges(tell: (event: RealtimeEvent) => void): Nudges {
  let end = () => {};
  let newest = 0;
  const stop = () => {
    newest += 1;
    end();
    end = () => {};
  };
  return {
    stop,
    start: async () => {
      stop();
      const own = newest;
      const projectRoot = await getProjectRoot();
      const { controlPlaneUrl, token } = await controlPlaneAccess();
      if (token === null) return { enabled: false, reason: 'signed-out' };
      const projectKey = await resolveCloudProjectKey(projectRoot, { controlPlaneUrl, token });
      const config = await fetchRealtimeConfig({ controlPlaneUrl, token, projectKey });
      if ('reason' in config) return { enabled: false, reason: config.reason };
      if (own !== newest) return { enabled: true };
      const client = new RealtimeClient({
        ...config,
        controlPlaneUrl,
        token,
        onNudge: (payload) => {
          if (concernsFiles(projectRoot, payload)) tell({ type: 'nudge', payload });
        },
        onStatus: (status) => {
          // The last word of a connection that was replaced would be taken for the new one's.
          if (own === newest) tell({ type: 'status', status });
        },
        // Node's own goes through the company's proxy, as requests do.
        createWebSocket: (address) => new WebSocket(address),
      });
      const isClosed = closeAtQuit(() => client.stop());
      end = () => {
        isClosed();
        client.stop();
      };
      client.start();
      return { enabled: true };
    },
  };
}

/** Older servers don't say which branch has changed. */
function concernsFiles(projectRoot: string, payload: unknown): boolean {
  const { branch } = fieldsOf(fieldsOf(payload).hint);
  return typeof branch !== 'string' || branch === new SyncIndex(indexPath(projectRoot)).currentBranch();
}
