import { changeInHand, requestChange, type WordedRequest } from '../../agent/request-change.ts';
import { type AgentRun, agentRun, generate, iterate, keepUnlessDone } from '../../agent/run.ts';
import { requestWork } from '../../branches/work-gate.ts';
import { attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import { requestPanel } from '../../studio/panel-request.ts';
import { artifact } from '../../workspace/artifact.ts';
import { giveBackDraft, takeDraft } from '../../workspace/request-draft.ts';
import { addCanvasContext } from './canvas-context.ts';

/**
 * Sends what the designer has written, or a request that the studio has made of it: a change to what is in hand, an answer
 * to the agent, or the beginning of something new.
 */
export function sendRequest(worded?: WordedRequest): void {
  const written = takeDraft();
  const text = worded?.text ?? written.text.trim() + written.addition;
  const words = worded?.words;
  const images = [...written.images];
  const giveBack = () => giveBackDraft(written);
  // What was stopped, or refused, before the agent said a word is still what this is about.
  if (artifact.get().component || agentRun.get().chatMessages.length > 0) {
    requestWork(
      changeInHand(words ?? text),
      async () => {
        // Before the panel opens: it may cover the canvas, of which a picture is taken.
        const request = await addCanvasContext({ text, images });
        if (!request) return giveBack();
        await keepUnlessDone(written, iterate(request.text, attachmentsToImageBlocks(request.images), { words }));
      },
      giveBack,
    );
    return;
  }
  requestPanel('agent');
  requestWork(
    { prompt: words ?? text },
    () => {
      void keepUnlessDone(written, generate(text, attachmentsToImageBlocks(images), undefined, { words }));
    },
    giveBack,
  );
}

export const hasAgentSpoken = ({ chatMessages }: AgentRun): boolean =>
  chatMessages.some(({ role }) => role === 'assistant');

const CHECKS: Record<string, { issue: string; passes: string } | undefined> = {
  validate_css: { issue: 'CSS validation issue', passes: 'CSS validation' },
  validate_composition: { issue: 'composition issue', passes: 'composition validation' },
  check_accessibility: { issue: 'accessibility issue', passes: 'A11y validation' },
};

/** Has the agent mend what a check found in the artifact in hand. */
export function requestFix(tool: string, issue: string): void {
  if (!artifact.get().componentName) return;
  const check = CHECKS[tool] ?? { issue: 'issue', passes: 'validation' };
  const words = `Fix this ${check.issue}: ${issue}`;
  requestChange(`${words}\n\nEnsure the component passes ${check.passes}.`, words);
}
