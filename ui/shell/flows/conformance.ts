import { generate, iterate } from '../../agent/run.ts';
import { requestWork } from '../../branches/work-gate.ts';
import { readComponentFrom, recordComponentConformance } from '../../bridge/components.ts';
import type { PlatformRendering, PortRequest } from '../../components/component-matrix.tsx';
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

/** Has the agent write a component of one platform on another. */
export function portComponent({ componentName, sourcePlatformId, targetPlatformId, componentId }: PortRequest): void {
  const port = async () => {
    const source = await readComponentFrom(sourcePlatformId, componentName);
    const request = buildPortPrompt(source);
    if (!request.ok) return showNotice(request.error);
    const words = `Port “${componentName}” to this platform.`;
    const work = {
      prompt: request.prompt,
      words,
      platformId: targetPlatformId,
      sharedId: source.componentId || componentId,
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
  platformId: string;
  /** Links the two renderings, however they are named. */
  sharedId: string | undefined;
}

async function runPort({ prompt, words, platformId, sharedId }: Port): Promise<void> {
  resetStudio();
  // A run that was broken off may have left something else in hand than what it was to write.
  if ((await generate(prompt, [], undefined, words)).how !== 'finished' || !sharedId) return;
  const { componentWritten, componentName } = artifact.get();
  if (componentWritten) await recordComponentConformance(platformId, componentName, sharedId).catch(() => {});
}

/** Has the agent compare a component with the spec, where it lives. */
export function reviewConformance({ componentName, platformId }: PlatformRendering): void {
  const fail = noticeFailure(`Unable to review "${componentName}"`);
  const read = async () =>
    snapshotOf({ name: componentName, kind: 'component' }, await readComponentFrom(platformId, componentName));
  const review = async () => {
    if (await openSnapshot(read)) {
      const words = `Review whether “${componentName}” conforms to its spec.`;
      await iterate(reviewRequest(componentName), [], { words });
    }
  };
  requestWork({ prompt: `${componentName} ${platformId} conformance` }, () => {
    startOnPlatform(platformId, () => review().catch(fail)).catch(fail);
  });
}

const reviewRequest = (componentName: string) =>
  [
    `Review "${componentName}" conformance for this platform.`,
    'Read the component, the current shared spec, existing conformance metadata, and the platform conventions.',
    'If the implementation matches the current public contract, call record_component_conformance for this component. Do not rewrite component code.',
    'If the platform intentionally differs in a consumer-visible way, write .corvalen.json with status "deviated" and a deviations entry that includes type, section, reason, impact, and approved: true.',
    'Only change component code if you find a clear bug that prevents conformance and it is safer than recording a deviation.',
  ].join('\n');
