import { agentRun, type SessionSnapshot } from '../../agent/run.ts';
import { requestWork } from '../../branches/work-gate.ts';
import type { OpenDoc } from '../../workspace/documents.ts';
import { noticeFailure, showNotice } from '../../workspace/notice.ts';
import { platforms } from '../../workspace/platforms.ts';
import { openSnapshot, readArtifact } from './documents.ts';
import { startOnPlatform } from './platform-work.ts';
import { noteRecorded } from './run-recording.ts';

/** What a work order says of where it was left. */
export interface ResumableOrder {
  id: string;
  title: string;
  artifactKind?: OpenDoc['kind'] | null;
  artifactName?: string | null;
  /** Instead of the two, in an order about a component. */
  componentName?: string | null;
  platformId?: string | null;
  messages: SessionSnapshot['chatMessages'];
}

/** Takes up again what the order was about. `bind` makes it the order that the work is recorded in. */
export function resumeWorkOrder(order: ResumableOrder, bind: () => void): void {
  const name = order.artifactName || order.componentName;
  const kind = order.artifactKind || (order.componentName ? 'component' : null);
  const fail = noticeFailure('Unable to resume this work order');

  const resume = async () => {
    if (!name || !kind) {
      return showNotice('This work order does not have a saved component or recipe to resume yet.');
    }
    const chatMessages = order.messages.map(({ role, text }) => ({ role, text }));
    noteRecorded(order.id, chatMessages);
    await openSnapshot(async () => ({ ...(await readArtifact({ name, kind })), chatMessages })).catch(fail);
  };
  if (agentRun.get().isRunning) {
    showNotice('The agent is still at work. Resume this order once it is done.');
    return;
  }
  requestWork({ kind: 'change', ...(name ? { name } : { prompt: order.title }) }, () => {
    bind();
    startOnPlatform(order.platformId || platforms.get().active, () => void resume()).catch(fail);
  });
}
