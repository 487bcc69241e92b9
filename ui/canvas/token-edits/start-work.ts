import { failureText } from '../../../common/text/failure-text.ts';
import { requestWork } from '../../branches/work-gate.ts';
import { showNotice } from '../../workspace/notice.ts';

/**
 * Resolves once the work is done. Where the designer is asked something first, which may end with no work at all, nobody
 * waits for the answer: a failure after it comes as a notice.
 */
export function startWork(componentName: string, work: () => Promise<void>): Promise<void> {
  let started: Promise<void> | null = null;
  let isAsking = false;
  requestWork({ kind: 'change', ...(componentName && { name: componentName }) }, () => {
    started = work();
    if (isAsking) started.catch((failure) => showNotice(failureText(failure)));
  });
  isAsking = true;
  return started ?? Promise.resolve();
}
