import type { EditIntent } from '../../../common/edit-intent.ts';
import { generate } from '../../agent/run.ts';
import { type AttachedImage, attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import { requestWork } from './request-work.ts';

/** Begins what the intake has put together. Its text says everything, so a change begins without a conversation, too. */
export function startFromIntake(text: string, kind: EditIntent['kind'], images: AttachedImage[], name?: string): void {
  requestWork({ ...(kind && { kind }), ...(name && { name }) }, () => {
    void generate(text, attachmentsToImageBlocks(images));
  });
}
