import { type AgentRun, agentRun, generate, iterate } from '../../agent/run.ts';
import type { EditIntent } from '../../branches/edit-intent.ts';
import type { ChangeRun } from '../../canvas/request-change.ts';
import { type AttachedImage, attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import { requestPanel } from '../../studio/panel-request.ts';
import { artifact } from '../../workspace/artifact.ts';
import { addCanvasContext } from './canvas-context.ts';
import { requestWork } from './request-work.ts';

/** What the user typed: a change to what is in hand, an answer to the agent, or the beginning of something new. */
export function sendRequest(text: string, images: AttachedImage[] = []): void {
  // What was stopped, or refused, before the agent said a word is still what this is about.
  if (artifact.get().component || agentRun.get().chatMessages.length > 0) {
    requestWork(changeOf(text), async () => {
      // Before the panel opens: it may cover the canvas, of which a picture is taken.
      const request = await addCanvasContext({ text, images });
      if (request) await iterate(request.text, attachmentsToImageBlocks(request.images));
    });
    return;
  }
  requestPanel('agent');
  requestWork({ prompt: text }, () => void generate(text, attachmentsToImageBlocks(images)));
}

export const hasAgentSpoken = ({ chatMessages }: AgentRun): boolean =>
  chatMessages.some(({ role }) => role === 'assistant');

/** Has the agent do what the studio has worded itself. */
export function requestChange(text: string, { onStart, onEnd, ...manner }: ChangeRun = {}): void {
  requestWork(changeOf(manner.words ?? text), async () => {
    if (onStart?.() === false) return;
    const wentWell = await iterate(text, [], manner);
    if (agentRun.get().error) requestPanel('agent');
    onEnd?.(wentWell);
  });
}

function changeOf(prompt: string): EditIntent {
  const name = artifact.get().componentName;
  return { kind: 'change', ...(name && { name }), prompt };
}

const CHECKS: Record<string, { issue: string; passes: string } | undefined> = {
  validate_css: { issue: 'CSS validation issue', passes: 'CSS validation' },
  validate_composition: { issue: 'composition issue', passes: 'composition validation' },
  check_accessibility: { issue: 'accessibility issue', passes: 'A11y validation' },
};

/** Has the agent mend what a check found in the artifact in hand. */
export function requestFix(tool: string, issue: string): void {
  if (!artifact.get().componentName) return;
  const check = CHECKS[tool] ?? { issue: 'issue', passes: 'validation' };
  requestChange(`Fix this ${check.issue}: ${issue}\n\nEnsure the component passes ${check.passes}.`);
}
