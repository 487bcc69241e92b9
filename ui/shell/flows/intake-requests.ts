import type { EditIntent } from '../../../common/edit-intent.ts';
import { generate } from '../../agent/run.ts';
import { type AttachedImage, attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import { addCanvasContext } from './canvas-context.ts';
import { requestWork } from './request-work.ts';

/** What the current run changes, though it began like new work. */
let changed: { name: string } | null = null;

/** Begins what the intake has put together. Its text says everything, so a change begins without a conversation, too. */
export function startFromIntake(text: string, kind: EditIntent['kind'], images: AttachedImage[], name?: string): void {
  requestWork({ ...(kind && { kind }), ...(name && { name }) }, async () => {
    const own = kind === 'change' && name ? { name } : null;
    changed = own;
    const request = own ? await addCanvasContext({ text, images }) : { text, images };
    await generate(request.text, attachmentsToImageBlocks(request.images));
    if (changed === own) changed = null;
  });
}

/** A run's line for the project's history: a change isn't called new work, however it began. */
export const historyLine = (summary: string): string => (changed ? `Update ${changed.name}` : summary);
