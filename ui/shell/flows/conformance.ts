import type { Deviation } from '../../../common/components/components.ts';
import { generate, iterate } from '../../agent/run.ts';
import { requestWork } from '../../branches/work-gate.ts';
import {
  approveDeviations as approve,
  readComponentFrom,
  recordComponentConformance,
} from '../../bridge/components.ts';
import { catchUpRequest } from '../../components/catch-up-request.ts';
import type { PlatformRendering, PortRequest, ReviewRequest } from '../../components/component-matrix.tsx';
import { buildPortPrompt } from '../../components/port-prompt.ts';
import { artifact } from '../../workspace/artifact.ts';
import { noticeFailure, showNotice } from '../../workspace/notice.ts';
import { openSnapshot, resetStudio, snapshotOf } from './documents.ts';
import { startOnPlatform } from './platform-work.ts';

export async function recordSynced({ componentName, platformId }: PlatformRendering): Promise<void> {
  const { spec } = await readComponentFrom(platformId, componentName);
  // The status would stay "Unknown", and the button would seem to do nothing.
  if (spec.trim() === '') {
    throw new Error(`"${componentName}" has no spec yet that it could follow. Open it and ask Corvalen for one.`);
  }
  await recordComponentConformance(platformId, componentName);
}

export const approveDeviations = ({ componentName, platformId }: PlatformRendering, deviations: Deviation[]) =>
  approve(platformId, componentName, deviations);

/** Has the agent write a component of one platform on another. */
export function portComponent(request: PortRequest): void {
  const { componentName, sourcePlatformId, targetPlatformId, targetFramework, componentId } = request;
  const port = async () => {
    const source = await readComponentFrom(sourcePlatformId, componentName);
    const order = buildPortPrompt(source, targetFramework);
    if (!order.ok) return showNotice(order.error);
    const sharedId = source.componentId || componentId;
    const work = {
      prompt: order.prompt,
      words: `Port “${componentName}” to this platform.`,
      // The agent may give the component another name here.
      specs: { [componentName]: source.spec, ...(sharedId && { [sharedId]: source.spec }) },
      platformId: targetPlatformId,
      sharedId,
    };
    await startOnPlatform(targetPlatformId, () => void runPort(work));
  };
  requestWork({ prompt: `port ${componentName} ${targetPlatformId}` }, () => {
    port().catch(noticeFailure(`Unable to port "${componentName}"`));
  });
}

interface Port {
  prompt: string;
  words: string;
  specs: Record<string, string>;
  platformId: string;
  /** Links the two renderings, however they are named. */
  sharedId: string | undefined;
}

async function runPort({ prompt, words, specs, platformId, sharedId }: Port): Promise<void> {
  resetStudio();
  // A run that was broken off may have left something else in hand than what it was to write.
  if ((await generate(prompt, [], undefined, { words, specs })).how !== 'finished' || !sharedId) return;
  const { componentWritten, componentName } = artifact.get();
  // Which spec it follows is written already: the project's may be another by now.
  if (componentWritten) await recordComponentConformance(platformId, componentName, sharedId, '').catch(() => {});
}

/** Has the agent compare a component with the spec, where it lives, and let it catch up. */
export function reviewConformance({ componentName, platformId, model }: ReviewRequest): void {
  const fail = noticeFailure(`Unable to review "${componentName}"`);
  const review = async () => {
    // Without one the spec alone has to do.
    const shown = model && readComponentFrom(model.platformId, model.componentName).catch(() => null);
    let request = '';
    let specs = {};
    const read = async () => {
      const behind = await readComponentFrom(platformId, componentName);
      request = catchUpRequest(behind, (await shown) ?? null);
      specs = { [componentName]: behind.spec };
      return snapshotOf({ name: componentName, kind: 'component' }, behind);
    };
    if (await openSnapshot(read)) {
      await iterate(request, [], { words: `Bring “${componentName}” up to its spec.`, specs });
    }
  };
  requestWork({ prompt: `${componentName} ${platformId} conformance` }, () => {
    startOnPlatform(platformId, () => review().catch(fail)).catch(fail);
  });
}
