import type { EditIntent } from '../../../common/edit-intent.ts';
import { generate } from '../../agent/run.ts';
import { type AttachedImage, attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import { type Artifact, artifact } from '../../workspace/artifact.ts';
import { addCanvasContext } from './canvas-context.ts';
import { readArtifact } from './documents.ts';
import { knownSystem } from './known-system.ts';
import { requestWork } from './request-work.ts';

/** Begins what the intake has put together. Its text says everything, so a change begins without a conversation, too. */
export function startFromIntake(text: string, kind: EditIntent['kind'], images: AttachedImage[], name?: string): void {
  requestWork({ ...(kind && { kind }), ...(name && { name }) }, async () => {
    const changed = kind === 'change' ? name : undefined;
    const request = changed ? await addCanvasContext({ text, images }) : { text, images };
    const about = changed && (await existing(changed).catch(() => null));
    await generate(request.text, attachmentsToImageBlocks(request.images), about || undefined);
  });
}

/** What is changed stays in hand meanwhile, also when nothing comes of it. */
async function existing(name: string): Promise<Artifact> {
  const inHand = artifact.get();
  if (inHand.componentName === name && inHand.componentWritten) return inHand;
  const { components, recipes } = knownSystem.get();
  const kind = recipes.includes(name) && !components.includes(name) ? 'recipe' : 'component';
  const { chatMessages: _, ...texts } = await readArtifact({ name, kind });
  return { ...texts, componentWritten: true };
}
