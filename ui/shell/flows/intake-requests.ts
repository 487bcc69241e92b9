/*
 * Turns what the intake has collected into a run of the agent, once the work gate lets it through.
 * A change first gets the canvas context and the artifact that it is about; other modes go to the
 * agent with the text and images alone. If the run isn't done, the request is kept for the draft.
 */
import { ADDITION } from '../../../common/agent/own-words.ts';
import type { IntakeMode } from '../../agent/intake-prompt.ts';
import type { WordedRequest } from '../../agent/request-change.ts';
import { generate, keepUnlessDone } from '../../agent/run.ts';
import { requestWork } from '../../branches/work-gate.ts';
import { type AttachedImage, attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import { type Artifact, artifact } from '../../workspace/artifact.ts';
import { documents, isSameDoc, type OpenDoc } from '../../workspace/documents.ts';
import { requestDraft } from '../../workspace/request-draft.ts';
import { addCanvasContext } from './canvas-context.ts';
import { readArtifact } from './documents.ts';

/** Begins what the intake has put together. Its text says everything, so a change begins without a conversation, too. */
export function startFromIntake(
  { text, words }: WordedRequest,
  mode: IntakeMode,
  images: AttachedImage[],
  subject: OpenDoc,
): void {
  const { name } = subject;
  requestWork({ kind: mode, ...(name && { name }) }, async () => {
    const isChange = mode === 'change';
    const request = isChange ? await addCanvasContext({ text, images }) : { text, images };
    if (!request) return;
    // A subject that can't be read doesn't stop the request: the run then starts without an
    // artifact.
    const about = isChange ? await existing(subject).catch(() => undefined) : undefined;
    requestDraft.set({ images: [] });
    const run = generate(request.text, attachmentsToImageBlocks(request.images), about, { words });
    // The short words become the visible text, while the full intake text goes into the addition,
    // which sendRequest appends when the draft is sent again.
    await keepUnlessDone({ text: words, images, addition: ADDITION + text }, run);
  });
}

/** What is changed stays in hand meanwhile, also when nothing comes of it. */
async function existing(doc: OpenDoc): Promise<Artifact> {
  // Taken from memory, so the run starts from what is in hand rather than from a new read.
  if (isSameDoc(doc, documents.get().current)) return artifact.get();
  const { chatMessages: _, ...texts } = await readArtifact(doc);
  return { ...texts, componentWritten: true };
}
